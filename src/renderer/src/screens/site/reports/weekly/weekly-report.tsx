/*
 * Puts a client's weekly schedule above the week's figures. The site is read here and handed to
 * the figures together with the branding, while the schedule reads its own state.
 */
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { useSite } from '../../../../components/site/site-queries.ts';
import styles from './weekly.module.css';
import { WeeklyFigures } from './weekly-figures.tsx';
import { WeeklySchedule } from './weekly-schedule.tsx';

interface WeeklyReportProps {
  siteUid: string;
  savedBranding: CallAnswer<BridgeResult<'reports.getBranding'>>;
}

/** A client's week: whether it is made by itself on Mondays, and what it says now. */
export function WeeklyReport({ siteUid, savedBranding }: WeeklyReportProps) {
  const site = useSite(siteUid);
  // False until the site has been read, so the schedule isn't mounted, and asks for nothing, while
  // it is unknown whether the site is "prospect_only".
  const isClient = site.data?.site_uid === siteUid && site.data.cadence_mode !== 'prospect_only';
  return (
    <div className={styles.weekly}>
      {isClient && <WeeklySchedule siteUid={siteUid} />}
      <WeeklyFigures siteUid={siteUid} site={site} branding={savedBranding} />
    </div>
  );
}
