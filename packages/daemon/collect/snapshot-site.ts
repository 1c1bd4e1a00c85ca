import {
  type CollectionRunFinish,
  finishCollectionRun,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SnapshotSiteOutcome } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import { JobPause } from '../jobs/job.ts';
import { checkSite } from '../site-checks/check-site.ts';
import { isOffline } from '../site-checks/own-connection.ts';
import { analytics } from './analytics/analytics.ts';
import { type CollectHelpers, reasonOf, stopOf } from './collector.ts';
import { pageSpeed } from './page-speed.ts';
import { searchConsole } from './search-console/search-console.ts';

export const SNAPSHOT_RUN = 'daily_free';

interface SnapshotSummary {
  httpStatus: number | null;
  /** What could not be read, a sentence each. */
  missing: string[];
  /** What Google's limits leave for later, which is no failure. */
  postponed: string[];
  /** Why it was cut short. What is missing then says nothing about the site. */
  interrupted_reason?: string;
}

type Finish = CollectionRunFinish & { summary: SnapshotSummary };

/** Reads everything about a site that costs nothing. Throws only when the job has to end. */
export async function snapshotSite(
  site: SiteRow,
  helpers: Omit<CollectHelpers, 'runId'>,
): Promise<SnapshotSiteOutcome> {
  const { workspace } = helpers.service.stores;
  const { site_uid: siteUid, slug } = site;
  const { id: runId } = startCollectionRun(workspace, { siteUid, runKind: SNAPSHOT_RUN });
  const finish = await readSite(site, { ...helpers, runId }).catch((error) => cutShort(error, helpers));
  finishCollectionRun(workspace, runId, finish);
  helpers.safePoint();
  const { httpStatus, missing, postponed } = finish.summary;
  return { siteUid, slug, status: finish.status, runId, httpStatus, errors: [...missing, ...postponed] };
}

async function readSite(site: SiteRow, helpers: CollectHelpers): Promise<Finish> {
  const { httpStatus, failure, evidence } = await checkSite(site, helpers);
  const missing = new Set(failure === null ? [] : [failure]);
  const postponed = new Set<string>();
  let hasRead = failure === null;
  // Google can't measure a page that doesn't answer either.
  for (const collector of [searchConsole, analytics, ...(failure === null ? [pageSpeed] : [])]) {
    helpers.safePoint();
    const collected = await collector.collect(site, helpers);
    hasRead ||= collected.got !== null;
    const left = collected.stoppedBy instanceof JobPause ? postponed : missing;
    for (const sentence of collected.missing) left.add(sentence);
  }
  return {
    status: missing.size + postponed.size === 0 ? 'ok' : hasRead ? 'partial' : 'failed',
    summary: { httpStatus, missing: [...missing], postponed: [...postponed] },
    payloadBlobSha256: await saveEvidence(helpers.service.stores.layout, JSON.stringify(evidence, null, 2)),
  };
}

function cutShort(error: unknown, { service, signal }: Omit<CollectHelpers, 'runId'>): Finish {
  const summary = { httpStatus: null, missing: [reasonOf(error)], postponed: [] };
  if (signal.aborted) return { status: 'failed', summary: { ...summary, interrupted_reason: 'job_ended' } };
  if (isOffline(error)) return { status: 'failed', summary: { ...summary, interrupted_reason: 'offline' } };
  if (stopOf(error).code === 'internal') service.log.error('A snapshot failed.', error);
  return { status: 'failed', summary };
}
