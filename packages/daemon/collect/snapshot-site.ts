/*
 * Takes one site's snapshot as a recorded run. The run is opened first; then the site itself is
 * checked, the sources collect one after another, and what they lack is gathered into one summary.
 * An error on the way becomes a failed finish, so that the run is closed before the job may end.
 */
import {
  type CollectionRunFinish,
  finishCollectionRun,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SnapshotSiteOutcome } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import { JobPause } from '../jobs/job.ts';
import { type Missing, missingFor } from '../missing/missing.ts';
import { checkSite } from '../site-checks/check-site.ts';
import { isOffline } from '../site-checks/own-connection.ts';
import { type CollectHelpers, stopOf } from './collector.ts';
import { SOURCES } from './sources.ts';

export const SNAPSHOT_RUN = 'daily_free';

interface SnapshotSummary {
  /** Where the site was. Unknown when it was cut short. */
  siteUrl?: string;
  httpStatus: number | null;
  missing: Missing[];
  /** What Google's limits leave for later, which is no failure. */
  postponed: Missing[];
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
  // Comes after the run is closed, so that a job that ends here leaves no run open.
  helpers.safePoint();
  const { httpStatus, missing, postponed } = finish.summary;
  return {
    siteUid,
    slug,
    status: finish.status,
    runId,
    httpStatus,
    errors: [...missing, ...postponed].map(({ text }) => text),
  };
}

async function readSite(known: SiteRow, helpers: CollectHelpers): Promise<Finish> {
  // The sources work with the site that the check hands back, since its settings may have changed
  // while it ran.
  const { site, httpStatus, failure, evidence } = await checkSite(known, helpers);
  const missing = failure === null ? [] : [failure];
  const postponed: Missing[] = [];
  let hasRead = failure === null;
  for (const { collector, needsHomePage } of SOURCES) {
    // The failure of the home page is already in missing, so a skipped source adds nothing of its
    // own.
    if (needsHomePage && failure !== null) continue;
    helpers.safePoint();
    const collected = await collector.collect(site, helpers);
    hasRead ||= collected.got !== null;
    const left = collected.stoppedBy instanceof JobPause ? postponed : missing;
    left.push(...collected.missing);
  }
  // With the home page down and one source read, something is missing but hasRead is true:
  // partial. If no source got anything either, it is failed. Postponed work alone also rules out
  // ok.
  return {
    status: missing.length + postponed.length === 0 ? 'ok' : hasRead ? 'partial' : 'failed',
    summary: { siteUrl: site.url, httpStatus, missing: distinct(missing), postponed: distinct(postponed) },
    payloadBlobSha256: await saveEvidence(helpers.service.stores.layout, JSON.stringify(evidence, null, 2)),
  };
}

function cutShort(error: unknown, { service, signal }: Omit<CollectHelpers, 'runId'>): Finish {
  const summary = { httpStatus: null, missing: [missingFor(error)], postponed: [] };
  // Asked first, since an abort can surface as some other error.
  if (signal.aborted) return { status: 'failed', summary: { ...summary, interrupted_reason: 'job_ended' } };
  if (isOffline(error)) return { status: 'failed', summary: { ...summary, interrupted_reason: 'offline' } };
  if (stopOf(error).code === 'internal') service.log.error('A snapshot failed.', error);
  return { status: 'failed', summary };
}

/** Several sources can have the same in their way. */
function distinct(missing: Missing[]): Missing[] {
  // Of two entries with the same text the later one stays, in the place of the earlier.
  return [...new Map(missing.map((each) => [each.text, each])).values()];
}
