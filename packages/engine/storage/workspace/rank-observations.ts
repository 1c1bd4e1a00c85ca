import { wholeMicros } from '#dfs/micros.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { RankObservationRecord } from '#shared/daemon-registry/outputs/tracked-queries.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

const MAX_LISTED = 10_000;

const KINDS = ['serp_google', 'serp_bing', 'local_pack', 'maps_pin'] as const;
export type RankObservationKind = (typeof KINDS)[number];

/** What one check found for one query at one place. Kept for good. */
export type RankObservationRow = RankObservationRecord;

export interface RankObservationInput
  extends Optional<{
    targetId: number | null;
    /** Now when left out. */
    observedAt: string;
    locationLabel: string;
    locationCoordinate: string;
    rankPos: number | null;
    matchedUrl: string | null;
    matchedCid: string | null;
    aioPresent: boolean | null;
    aioCited: boolean | null;
    ownRating: number | null;
    ownReviews: number | null;
    top3Competitors: readonly unknown[];
    dfsCacheKey: string | null;
    costMicros: number;
    reusedFromCache: boolean | null;
    dataObservedAt: string | null;
  }> {
  siteUid: string;
  observedDate: string;
  kind: RankObservationKind;
  queryText: string;
}

export type RankObservationFilter = Optional<{
  kind: RankObservationKind;
  targetId: number;
  startDate: string;
  endDate: string;
  limit: number;
}>;

/** Stores the observations of one check, all or none, and answers their ids in the same order. */
export function insertRankObservations(
  workspace: WorkspaceStore,
  observations: readonly RankObservationInput[],
): number[] {
  if (observations.length === 0) return [];
  return writeTx(workspace.db, () =>
    observations.map((observation) => {
      const { rankPos = null, reusedFromCache } = observation;
      if (rankPos !== null && rankPos <= 0) {
        throw new AppError('invalid_input', 'rank_pos must be positive or null (never 0).');
      }
      const row = get<{ id: number }>(
        workspace.db,
        `INSERT INTO rank_observations (site_uid, target_id, observed_at, observed_date, kind, query_text,
           location_label, location_coordinate, rank_pos, matched_url, matched_cid, aio_present, aio_cited,
           own_rating, own_reviews, top3_competitors_json, dfs_cache_key, cost_micros, reused_from_cache,
           data_observed_at)
         VALUES (:siteUid, :targetId, :observedAt, :observedDate, :kind, :queryText,
           :locationLabel, :locationCoordinate, :rankPos, :matchedUrl, :matchedCid, :aioPresent, :aioCited,
           :ownRating, :ownReviews, :top3Competitors, :dfsCacheKey, :costMicros, :reusedFromCache,
           :dataObservedAt)
         RETURNING id`,
        {
          siteUid: observation.siteUid,
          targetId: observation.targetId ?? null,
          observedAt: observation.observedAt ?? isoUtcNow(),
          observedDate: observation.observedDate,
          kind: observation.kind,
          queryText: observation.queryText,
          locationLabel: observation.locationLabel ?? '',
          locationCoordinate: observation.locationCoordinate ?? '',
          rankPos,
          matchedUrl: observation.matchedUrl ?? null,
          matchedCid: observation.matchedCid ?? null,
          aioPresent: flag(observation.aioPresent),
          aioCited: flag(observation.aioCited),
          ownRating: observation.ownRating ?? null,
          ownReviews: observation.ownReviews ?? null,
          top3Competitors: JSON.stringify(observation.top3Competitors ?? []),
          dfsCacheKey: observation.dfsCacheKey ?? null,
          // A cached answer was paid for by the run that bought it.
          costMicros: reusedFromCache ? 0 : wholeMicros(observation.costMicros ?? 0),
          reusedFromCache: flag(reusedFromCache),
          dataObservedAt: observation.dataObservedAt ?? null,
        },
      );
      return row!.id;
    }),
  );
}

export function insertRankObservation(workspace: WorkspaceStore, observation: RankObservationInput): number {
  return insertRankObservations(workspace, [observation])[0]!;
}

/** Sets what a site's latest check of a search turned out to cost: some of it can be returned after a while. */
export function correctSearchCost(
  { db }: WorkspaceStore,
  { siteUid, cacheKey, costMicros }: { siteUid: string; cacheKey: string; costMicros: number },
): void {
  writeTx(db, () =>
    run(
      db,
      `UPDATE rank_observations SET cost_micros = :costMicros
       WHERE id = (
         SELECT max(id) FROM rank_observations
         WHERE site_uid = :siteUid AND kind = 'serp_google' AND dfs_cache_key = :cacheKey
           AND reused_from_cache = 0
       )`,
      { siteUid, cacheKey, costMicros: wholeMicros(costMicros) },
    ),
  );
}

/**
 * A search from the site's own place is stored without that place. Once the site is searched from elsewhere, the earlier
 * ones get its code, so that no two places are taken for one. Done inside the caller's transaction.
 */
export function moveOwnSearches(
  { db }: WorkspaceStore,
  siteUid: string,
  { from, to }: { from: number; to: number },
): void {
  run(
    db,
    `UPDATE rank_observations SET location_label = iif(location_label = '', :from, '')
     WHERE site_uid = :siteUid AND kind = 'serp_google' AND location_label IN ('', :to)`,
    { siteUid, from: String(from), to: String(to) },
  );
}

/** The same for all checks of one search at one place, whatever capitals it was typed in. */
export function searchKey({
  kind,
  query_text,
  location_label,
  location_coordinate,
}: Pick<RankObservationRow, 'kind' | 'query_text' | 'location_label' | 'location_coordinate'>): string {
  return JSON.stringify([kind, normalizeKeyword(query_text), location_label, location_coordinate]);
}

/**
 * A site's observations, latest day first. The service reads the latest of each search, in SQL beside what shows them,
 * as `savedShortlists` does.
 */
export function listRankObservations(
  workspace: WorkspaceStore,
  siteUid: string,
  { kind, targetId, startDate, endDate, limit = 500 }: RankObservationFilter = {},
): RankObservationRow[] {
  // Every kind is named, and the target tested plainly, so that the indexes serve a history that only grows.
  return all(
    workspace.db,
    `SELECT * FROM rank_observations
     WHERE site_uid = :siteUid
       AND kind IN (SELECT value FROM json_each(:kinds))
       AND ${targetId ? 'target_id = :targetId' : ':targetId IS NULL'}
       AND observed_date BETWEEN :startDate AND :endDate
     ORDER BY observed_date DESC, id DESC
     LIMIT :limit`,
    {
      siteUid,
      kinds: JSON.stringify(kind ? [kind] : KINDS),
      targetId: targetId ?? null,
      startDate: startDate || '0000-01-01',
      endDate: endDate || '9999-12-31',
      limit: Math.min(Math.max(limit, 1), MAX_LISTED),
    },
  );
}
