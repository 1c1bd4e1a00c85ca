import { all } from '#engine/storage/query.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { ReportedRelease } from '#shared/daemon-registry/client-report.ts';
import type { JudgedSite } from '../../releases/judged-site.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

interface ExportedReport {
  month: string;
  madeOn: string;
  /** What it said of each release, by the release's id. Reports of earlier versions kept nothing of it. */
  verdicts: Record<string, ReportedRelease['verdict']> | null;
}

/**
 * Of the releases before a month, those whose verdict its report has to tell, by their ids: it came since the month began,
 * or the last report that told of the release left it open. What another month's report has told isn't repeated.
 */
export function newlyCheckedReleases(
  workspace: WorkspaceStore,
  { site, releases }: JudgedSite,
  month: string,
  tell: (release: ReleaseRow) => ReportedRelease,
): Map<number, ReportedRelease> {
  const reports = exportedReports(workspace, site);
  const lastMonth = addDays(`${month}-01`, -1).slice(0, 7);
  // A change may go live after the report of its month. What is older than a month isn't dug up.
  const since = reports.some((report) => report.month === lastMonth) ? lastMonth : month;
  const newly = new Map<number, ReportedRelease>();
  for (const release of releases.filter(({ release_date }) => release_date < month).reverse()) {
    const { id, release_date: date, verdict_ready_date: readyDate, verdict_signed_at: signedAt } = release;
    const signedOn = signedAt && dayOfSite(site, new Date(signedAt));
    const isRecent = date >= since || [readyDate, signedOn].some((day) => day !== null && day >= month);
    // Without search figures, there is a verdict only once it's signed.
    const judgedOn = readyDate ?? signedOn;
    const wasToldByOlder = reports.some(
      ({ month: own, madeOn, verdicts }) =>
        !verdicts && date.startsWith(own) && judgedOn !== null && judgedOn <= madeOn,
    );
    const saying = reports.filter(({ verdicts }) => verdicts?.[id] !== undefined);
    // A report that is made anew tells the same again.
    const isAgain = saying.some((report) => report.month === month && report.verdicts![id]);
    const said = saying.findLast((report) => report.month !== month)?.verdicts?.[id];
    const wasLeftOpen = said === null;
    const hasToTell = isAgain || wasLeftOpen || (isRecent && !wasToldByOlder);
    // Each read-back takes milliseconds, and a site may have had thousands of releases.
    if (!hasToTell) continue;
    const told = tell(release);
    if (isChecked(told) && (isAgain || told.verdict !== said)) newly.set(id, told);
  }
  return newly;
}

export function isChecked({ verdict }: ReportedRelease): boolean {
  return verdict !== null && verdict !== 'waiting_gsc_lag';
}

function exportedReports({ db }: WorkspaceStore, site: SiteRow): ExportedReport[] {
  return all<{ month: string; verdicts: string | null; created_at: string }>(
    db,
    `SELECT metadata_json ->> '$.month' AS month, metadata_json -> '$.verdicts' AS verdicts, created_at
     FROM report_exports WHERE site_uid = :siteUid AND metadata_json ->> '$.month' IS NOT NULL
     ORDER BY created_at, rowid`,
    { siteUid: site.site_uid },
  ).map(({ month, verdicts, created_at }) => ({
    month,
    madeOn: dayOfSite(site, new Date(created_at)),
    verdicts: verdicts && JSON.parse(verdicts),
  }));
}
