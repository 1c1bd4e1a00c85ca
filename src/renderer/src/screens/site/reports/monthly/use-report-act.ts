/*
 * Runs one act on a site's reports through useAct, and puts its name on the desk so that a screen
 * can tell which one is going on.
 */
import { useAct } from '../../../../acts/use-act.ts';
import type { ReportAct } from './report-desk.ts';
import { useReportDesk } from './use-report-desk.ts';

/** One thing is done at a time about a site's reports. */
export function useReportAct(siteUid: string) {
  const { running, change } = useReportDesk();
  const { isBusy, run } = useAct('That did not work. Try again.', { on: `reports ${siteUid}` });
  // The desk keeps the last act's name after it ends, so the name counts only while isBusy holds.
  return {
    isBusy,
    running: isBusy ? running : null,
    run: (running: ReportAct, work: () => Promise<unknown>) =>
      run(() => {
        change({ running });
        return work();
      }),
  };
}
