/*
 * Reads the report data of one month site by site, and sorts the sites into those with a report to
 * write and those skipped, each with a reason. Nothing is written to disk here. A site is skipped
 * when it is unknown, a prospect, has nothing to tell, or fails with an error of its own; other
 * errors end the whole run.
 */
import { getSite, listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { MonthlyReportExportResult } from '#shared/daemon-registry/monthly-report-export.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import type { ServiceContext } from '../../service-context.ts';
import { requireBranding } from '../require-branding.ts';
import type { ClientReport } from './client-report.ts';
import type { WrittenReport } from './written-reports.ts';

export type SkippedSite = MonthlyReportExportResult['skipped'][number];

type WhySkipped = Pick<SkippedSite, 'reason' | 'detail'>;
type ReadReport = Pick<WrittenReport, 'site' | 'data'>;

/** The figures of a month for the chosen sites, or for every client, and why some have no report. */
export async function readMonthReports(
  month: string,
  chosen: readonly string[],
  { service, safePoint, progress }: JobHelpers,
): Promise<{ reports: ReadReport[]; skipped: SkippedSite[] }> {
  const { workspace } = service.stores;
  // A site chosen twice is read once. Chosen prospects aren't filtered out here, so that they show
  // up among the skipped with a reason.
  const siteUids = chosen.length > 0 ? [...new Set(chosen)] : clientsOf(workspace);
  const reports: ReadReport[] = [];
  const skipped: SkippedSite[] = [];
  progress({ done: 0, total: siteUids.length, label: 'Writing the reports' });
  for (const [at, siteUid] of siteUids.entries()) {
    safePoint();
    const site = getSite(workspace, siteUid);
    const read = site ? await readReport(service, site, month) : NOT_FOUND;
    // Only a report has `data`; otherwise `read` holds the reason and detail. For an unknown site
    // the uid stands in for the slug.
    if ('data' in read) reports.push(read);
    else skipped.push({ siteUid, slug: site?.slug ?? siteUid, siteName: site?.name ?? null, ...read });
    // Skipped sites count as done too, so the count reaches the total.
    progress({ done: at + 1 });
  }
  return { reports, skipped };
}

const NOT_FOUND: WhySkipped = { reason: 'not_found', detail: 'There is no such site.' };

/**
 * Throws when there are no clients, so that an export for everyone doesn't end as an empty
 * success.
 */
function clientsOf(workspace: WorkspaceStore): string[] {
  const clients = listSites(workspace).filter(isClient);
  if (clients.length > 0) return clients.map(({ site_uid }) => site_uid);
  throw new AppError('not_found', 'There are no clients yet to write reports for.');
}

function isClient({ client_group }: SiteRow): boolean {
  return client_group !== 'prospect';
}

async function readReport(
  { stores, storeWork }: ServiceContext,
  site: SiteRow,
  month: string,
): Promise<ReadReport | WhySkipped> {
  const siteUid = site.site_uid;
  if (!isClient(site)) return { reason: 'not_a_client', detail: 'This is a prospect, not a client yet.' };
  try {
    // Called only for the error it may throw. Writing the page requires the branding too, and
    // asking before the figures are read lets the site be skipped here.
    requireBranding(stores.workspace, siteUid);
    const data = await storeWork.read('clientReport', { siteUid, month });
    return isEmpty(data) ? whyEmpty(data) : { site, data };
  } catch (error) {
    // What is wrong with one site must not cost the others their reports.
    if (!(error instanceof AppError) || error.details.siteUid !== siteUid) throw error;
    return { reason: 'no_data', detail: sentences(error.message, error.next) };
  }
}

/** Whether a client would read of nothing but what isn't known. */
function isEmpty({ enquiries, search, note, timelineNotes, ...changes }: ClientReport): boolean {
  // Zero enquiries or zero clicks are known figures and make a report worth writing; only null is
  // unknown. A release is never null, so a single one is enough as well.
  const known = [enquiries.current.received, search.current.clicks, note, ...timelineNotes];
  return [...known, ...changes.releases, ...changes.earlierReleases].every((each) => each === null);
}

/**
 * Missing enquiry tracking goes first as the reason, even if the search figures are unknown too;
 * the detail then explains both.
 */
function whyEmpty({ enquiries: { current }, search }: ClientReport): WhySkipped {
  return {
    reason: current.status === 'not_set_up' ? 'tracking_not_set_up' : 'no_data',
    detail: sentences('There is nothing to report.', current.note, search.note),
  };
}

function sentences(...parts: (string | null | undefined)[]): string {
  return parts.filter(Boolean).join(' ');
}
