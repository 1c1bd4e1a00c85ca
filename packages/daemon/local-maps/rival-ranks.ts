import { z } from 'zod';
import { all } from '#engine/storage/query.ts';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { readForm } from '#shared/read-form.ts';

/** The ranks of other businesses at one point of a grid, by what each is known by. */
export type RivalRanks = ReadonlyMap<string, number>;

/** How many others were found at a point. Which ones, and where, stands with it. */
const METRIC = 'maps_rivals';
const storedForm = z.object({ places: z.record(z.string(), z.number()) });

/** What tells one business from another: its listing, or else its web site or its name. */
export function rivalKey(rival: {
  cid?: string | null | undefined;
  domain?: string | null | undefined;
  title?: string | null | undefined;
}): string | null {
  return rival.cid || normalizeDomain(rival.domain) || rival.title || null;
}

/**
 * Keeps where everybody stood at a point. An observation names the first three alone, over which each of them would
 * have an average that no other could reach.
 */
export function saveRivalRanks(
  workspace: WorkspaceStore,
  point: { siteUid: string; observedDate: string; targetKey: string },
  ranks: RivalRanks,
): void {
  const { siteUid, observedDate, targetKey: dimensionKey } = point;
  upsertMetricObservations(workspace, [
    {
      siteUid,
      observedDate,
      dimensionKey,
      source: 'dataforseo',
      metricKey: METRIC,
      valueNum: ranks.size,
      provenance: { places: Object.fromEntries(ranks) },
    },
  ]);
}

/** The rivals' places by day and point, as far as they were kept. */
export function listRivalRanks({ db }: WorkspaceStore, siteUid: string): Map<string, RivalRanks> {
  const rows = all<{ day: string; point: string; json: string }>(
    db,
    `SELECT observed_date AS day, dimension_key AS point, provenance_json AS json FROM metric_observations
     WHERE site_uid = :siteUid AND metric_key = :metric`,
    { siteUid, metric: METRIC },
  );
  return new Map(
    rows.flatMap(({ day, point, json }) => {
      const read = readForm(storedForm, json);
      return read ? [[`${day} ${point}`, new Map(Object.entries(read.places))]] : [];
    }),
  );
}
