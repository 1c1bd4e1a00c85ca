import type { LensProps } from '../lenses.ts';
import { WeeklyReport } from './weekly/weekly-report.tsx';

/** What a client is given of the site. */
export function ClientReportLens({ siteUid }: LensProps) {
  return (
    <>
      <WeeklyReport siteUid={siteUid} />
      <p className="muted">Monthly reports aren’t built yet. They will stand here too.</p>
    </>
  );
}
