import { isPaused } from '#engine/storage/control/jobs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { listUnfinishedJobs } from '../jobs/unfinished-jobs.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import type { SearchActivity, SearchStop } from '../sites/search-coverage.ts';
import { searchConsole } from './search-console/search-console.ts';
import { hasStopped, sourceResult } from './source-result.ts';

/** What is in the way until somebody signs in to Google. */
const NOT_CONNECTED = ['google_not_connected', 'google_client_missing', 'google_access_expired'];

/** Whether more of a site's search figures is on its way, and what keeps it from coming. */
export function searchActivity(service: ServiceContext): (site: SiteRow) => SearchActivity {
  const histories = service.jobs.active().filter(({ kind }) => kind === 'gsc_backfill');
  const collecting = new Set(histories.map(({ siteUid }) => siteUid));
  const paused = new Map(
    listUnfinishedJobs(service.stores.control)
      .filter((job) => job.kind === 'gsc_backfill' && isPaused(job))
      .map((job) => [job.site_uid, job]),
  );
  return (site) => {
    const job = paused.get(site.site_uid);
    return {
      isCollecting: collecting.has(site.site_uid),
      stop:
        stopOf(service, site) ??
        (job ? pause(job.error_message ?? '', JSON.parse(job.result_json!).resumeAfter) : null),
    };
  };
}

function stopOf({ stores }: Stored, site: SiteRow): SearchStop | null {
  const result = sourceResult({ stores }, site, searchConsole);
  if (!result || result.missing.length === 0) return null;
  const reason = result.missing.map(({ text }) => text).join(' ');
  if (result.resumeAfter) return pause(reason, result.resumeAfter);
  if (!hasStopped(result)) return null;
  const isConnected = !result.missing.some((missing) => NOT_CONNECTED.includes(missing.reason));
  return { state: isConnected ? 'stopped' : 'connect_google', reason, resumeAfter: null };
}

/** Google's limit is used up until then. */
function pause(reason: string, resumeAfter: string): SearchStop | null {
  return resumeAfter > isoUtcNow() ? { state: 'stopped', reason, resumeAfter } : null;
}
