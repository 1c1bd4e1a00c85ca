import { useCall } from '../../../../bridge/use-call.ts';
import { useSite } from '../../site-queries.ts';
import styles from './weekly.module.css';
import { WeeklyFigures } from './weekly-figures.tsx';
import { WeeklySchedule } from './weekly-schedule.tsx';

/** A client's week: whether it is made by itself on Mondays, and what it says now. */
export function WeeklyReport({ siteUid }: { siteUid: string }) {
  const site = useSite(siteUid);
  const branding = useCall('reports.getBranding', { siteUid }, { siteUid, invalidateDomains: ['sites'] });
  const isClient = site.data?.site_uid === siteUid && site.data.cadence_mode !== 'prospect_only';
  return (
    <div className={styles.weekly} data-focus="weekly-report">
      {isClient && <WeeklySchedule key={`schedule ${siteUid}`} siteUid={siteUid} />}
      <WeeklyFigures key={siteUid} siteUid={siteUid} site={site} branding={branding} />
    </div>
  );
}
