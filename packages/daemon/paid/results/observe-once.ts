import { get } from '#engine/storage/query.ts';
import {
  insertRankObservation,
  type RankObservationInput,
} from '#engine/storage/workspace/rank-observations.ts';
import type { Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import type { BoughtResult } from './store-results.ts';

/** An observation of the day on which the provider looked, unless it names another. */
type Observed = Omit<RankObservationInput, 'siteUid' | 'observedDate'> & { observedDate?: string };

/**
 * Stores one observation of a bought result, and answers 0 when it is there already. What was paid for is also known by
 * the day before or after: results are stored again in a restored copy, and that computer's time zone may be another.
 */
export function observeOnce(
  { stores }: Stored,
  { site, cacheKey, costMicros, collectedAt }: BoughtResult,
  observed: Observed,
): number {
  const { workspace } = stores;
  const dataObservedAt = observed.dataObservedAt ?? collectedAt;
  const { observedDate = dayOfSite(site, new Date(dataObservedAt)) } = observed;
  const siteUid = site.site_uid;
  const known = get(
    workspace.db,
    `SELECT 1 FROM rank_observations
     WHERE site_uid = :siteUid AND kind = :kind
       AND observed_date BETWEEN date(:observedDate, '-1 day') AND date(:observedDate, '+1 day')
       AND (observed_date = :observedDate OR (cost_micros > 0 AND :costMicros > 0))
       AND dfs_cache_key = :cacheKey AND data_observed_at = :dataObservedAt AND target_id IS :targetId`,
    {
      siteUid,
      observedDate,
      cacheKey,
      dataObservedAt,
      costMicros,
      kind: observed.kind,
      targetId: observed.targetId ?? null,
    },
  );
  if (known) return 0;
  insertRankObservation(workspace, {
    ...observed,
    siteUid,
    observedDate,
    dataObservedAt,
    observedAt: dataObservedAt,
    dfsCacheKey: cacheKey,
    costMicros,
    reusedFromCache: costMicros === 0,
  });
  return 1;
}
