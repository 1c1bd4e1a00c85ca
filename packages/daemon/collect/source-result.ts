import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { getMetricObservation, upsertPassingMetric } from '#engine/storage/workspace/metric-observations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { JobPause } from '../jobs/job.ts';
import { readMissing } from '../missing/missing.ts';
import type { Stored } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import type { Collected, Source } from './collector.ts';

/** What came of asking a source for a site's figures, the last time that anybody did. */
export interface SourceResult extends Pick<Collected, 'got' | 'missing'> {
  at: string;
  /** The property or address that it was asked about. */
  about: string | null;
  lastSuccessAt: string | null;
  /** When it last brought something new, or was first asked in vain. Missing in results from before it was noted. */
  quietSince?: string;
  /** The code of the error that stopped it. */
  problem?: string;
  /** Google's limit is used up until then. */
  resumeAfter?: string;
}

/** What doesn't pass by itself: somebody has to set it right. */
const LASTING_PROBLEMS = [
  'unauthorized',
  'secret_store_locked',
  'secret_store_unavailable',
  'conflict',
  'forbidden',
  'not_found',
  'invalid_input',
] as const;
export type LastingProblem = (typeof LASTING_PROBLEMS)[number];

const KEPT_AS = 'collection';

/** Kept among the site's figures, so that a site's health can be told without asking anybody. */
export function saveSourceResult(
  { stores }: Stored,
  site: SiteRow,
  source: Source,
  { got, missing, isNews = got !== null, stoppedBy }: Collected,
  runId: number | null,
): void {
  const { workspace } = stores;
  const now = new Date();
  const at = isoUtcNow(now);
  const before = latestResult(workspace, site, source);
  const result: SourceResult = {
    got,
    missing,
    at,
    about: site[source.setting],
    lastSuccessAt: got === null ? (before?.lastSuccessAt ?? null) : at,
    quietSince: isNews ? at : (before?.quietSince ?? at),
    ...(stoppedBy && { problem: stoppedBy.code }),
    ...(stoppedBy instanceof JobPause && { resumeAfter: isoUtcNow(stoppedBy.resumeAfter) }),
  };
  upsertPassingMetric(workspace, {
    siteUid: site.site_uid,
    observedDate: dayOfSite(site, now),
    source: KEPT_AS,
    metricKey: metricOf(source),
    valueNum: got === null ? 0 : 1,
    provenance: result,
    runId,
  });
}

/** Null for a source that wasn't asked yet, or not since the owner has put right what was in its way. */
export function sourceResult({ stores }: Stored, site: SiteRow, source: Source): SourceResult | null {
  const { workspace, control } = stores;
  const result = latestResult(workspace, site, source);
  const connectedAt = readSetting(control, 'google.connected_at') ?? '';
  const isOver =
    (result?.problem === 'unauthorized' && connectedAt >= result.at) ||
    // The account that has no access may have been replaced by one that has.
    (result?.problem === 'forbidden' && connectedAt > result.at);
  return isOver ? null : result;
}

function latestResult(workspace: WorkspaceStore, site: SiteRow, source: Source): SourceResult | null {
  const kept = getMetricObservation(workspace, site.site_uid, metricOf(source));
  const result = kept && readResult(kept.provenance_json);
  return result?.about === site[source.setting] ? result : null;
}

/** Whether no more comes in until somebody has acted. */
export function hasStopped<Result extends Pick<SourceResult, 'problem'>>(
  result: Result,
): result is Result & { problem: LastingProblem } {
  return LASTING_PROBLEMS.some((problem) => problem === result.problem);
}

/** What came of each source that was asked from a day on. */
export function sourceResultsSince({ db }: WorkspaceStore, siteUid: string, day: string): SourceResult[] {
  const rows = all<{ metric_key: string; provenance_json: string }>(
    db,
    `SELECT metric_key, provenance_json FROM metric_observations
     WHERE site_uid = :siteUid AND observed_date >= :day AND source = '${KEPT_AS}' ORDER BY observed_date`,
    { siteUid, day },
  );
  const latest = new Map(rows.map((row) => [row.metric_key, row.provenance_json]));
  return [...latest.values()].map(readResult);
}

function readResult(json: string): SourceResult {
  const stored = safeJsonObject(json) as unknown as SourceResult;
  return { ...stored, missing: readMissing(stored.missing) };
}

function metricOf({ name }: Source): string {
  return `${name.toLowerCase().replaceAll(' ', '_')}_collected`;
}
