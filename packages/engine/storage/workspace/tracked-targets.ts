/*
 * Keeps the queries each site is tracked for in the table `tracked_targets`. A target is written
 * whole by its `target_key`, while later reads by id, patches, pauses and deletions use the
 * numeric id from the returned row. Pausing sets `active` to 0 and keeps the row, which the list
 * then passes over unless asked for it; deleting removes it. Each write runs in its own `writeTx`.
 */
import type { TrackedTargetRecord } from '#shared/daemon-registry/outputs/tracked-queries.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, flag, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type TrackedTargetKind =
  'serp_google' | 'serp_bing' | 'maps_grid' | 'maps_pin' | 'ai_chatgpt' | 'ai_gemini';

/** A query that a site is tracked for: in search results, at a point of a map grid or with an AI assistant. */
export type TrackedTargetRow = TrackedTargetRecord;

/** A whole target: what is left out takes its default, also on a target that had another value. */
export interface TrackedTargetInput
  extends Optional<{
    locationId: string | null;
    locationCode: number;
    locationName: string;
    locationCoordinate: string;
    gridRow: number | null;
    gridCol: number | null;
    label: string;
    loadAio: boolean;
    forceWebSearch: boolean;
    active: boolean;
  }> {
  /**
   * Decides between adding and replacing: a second target with the same key overwrites the first.
   */
  targetKey: string;
  siteUid: string;
  kind: TrackedTargetKind;
  queryText: string;
}

/**
 * A field left out keeps its stored value, unlike in `TrackedTargetInput`, where it falls back to
 * the default.
 */
export type TrackedTargetPatch = Optional<{ active: boolean; locationCode: number; locationName: string }>;

export type TrackedTargetFilter = Optional<{
  kind: TrackedTargetKind;
  locationId: string;
  /** True when left out. */
  activeOnly: boolean;
}>;

/** Adds a target or replaces the one with this key, which stays with its site. */
export function upsertTrackedTarget(workspace: WorkspaceStore, target: TrackedTargetInput): TrackedTargetRow {
  // On a conflict `site_uid` and `created_at` are missing from the SET list on purpose of the rule
  // above: a key used with another `siteUid` updates the target but does not move it. The id stays
  // too. Defaults are filled in before the statement, so `excluded` carries them: saving a paused
  // target without `active` makes it active again, and one with location code 5 but none given
  // returns to 0. `loadAio` is off unless true, `forceWebSearch` and `active` are on unless false.
  return writeTx(
    workspace.db,
    () =>
      get<TrackedTargetRow>(
        workspace.db,
        `INSERT INTO tracked_targets (target_key, site_uid, location_id, kind, query_text, location_code,
           location_name, location_coordinate, grid_row, grid_col, label, load_aio, force_web_search, active,
           created_at, updated_at)
         VALUES (:targetKey, :siteUid, :locationId, :kind, :queryText, :locationCode,
           :locationName, :locationCoordinate, :gridRow, :gridCol, :label, :loadAio, :forceWebSearch, :active,
           :now, :now)
         ON CONFLICT (target_key) DO UPDATE SET
           location_id = excluded.location_id, kind = excluded.kind, query_text = excluded.query_text,
           location_code = excluded.location_code, location_name = excluded.location_name,
           location_coordinate = excluded.location_coordinate, grid_row = excluded.grid_row,
           grid_col = excluded.grid_col, label = excluded.label, load_aio = excluded.load_aio,
           force_web_search = excluded.force_web_search, active = excluded.active,
           updated_at = excluded.updated_at
         RETURNING *`,
        {
          targetKey: target.targetKey,
          siteUid: target.siteUid,
          locationId: target.locationId ?? null,
          kind: target.kind,
          queryText: target.queryText,
          locationCode: target.locationCode ?? 0,
          locationName: target.locationName ?? '',
          locationCoordinate: target.locationCoordinate ?? '',
          gridRow: target.gridRow ?? null,
          gridCol: target.gridCol ?? null,
          label: target.label ?? '',
          loadAio: target.loadAio ? 1 : 0,
          forceWebSearch: target.forceWebSearch === false ? 0 : 1,
          active: target.active === false ? 0 : 1,
          now: isoUtcNow(),
        },
      )!,
  );
}

export function getTrackedTarget(workspace: WorkspaceStore, id: number): TrackedTargetRow | null {
  return get(workspace.db, 'SELECT * FROM tracked_targets WHERE id = :id', { id });
}

/** A site's targets in the order they were added; a kind alone stands for the filter on it. */
export function listTrackedTargets(
  workspace: WorkspaceStore,
  siteUid: string,
  filter: TrackedTargetKind | TrackedTargetFilter = {},
): TrackedTargetRow[] {
  // A bare kind becomes a filter object, so it too gets `activeOnly = true` and leaves paused
  // targets out.
  const { kind, locationId, activeOnly = true } = typeof filter === 'string' ? { kind: filter } : filter;
  // Null switches off the condition on kind or location, and an empty string counts as null. With
  // `activeOnly` false, `NOT 0` is true and paused targets are listed along with the active ones.
  return all(
    workspace.db,
    `SELECT * FROM tracked_targets
     WHERE site_uid = :siteUid
       AND (:kind IS NULL OR kind = :kind)
       AND (:locationId IS NULL OR location_id = :locationId)
       AND (active = 1 OR NOT :activeOnly)
     ORDER BY id`,
    { siteUid, kind: kind || null, locationId: locationId || null, activeOnly: activeOnly ? 1 : 0 },
  );
}

export function updateTrackedTarget(
  workspace: WorkspaceStore,
  id: number,
  patch: TrackedTargetPatch,
): TrackedTargetRow | null {
  // `ifnull` keeps the column where the parameter is null. `??` lets 0 and '' through as real
  // values, so `{ locationCode: 0 }` resets the code, while `{}` changes nothing but `updated_at`.
  // An unknown id gives null.
  return writeTx(workspace.db, () =>
    get(
      workspace.db,
      `UPDATE tracked_targets
       SET active = ifnull(:active, active), location_code = ifnull(:locationCode, location_code),
         location_name = ifnull(:locationName, location_name), updated_at = :now
       WHERE id = :id RETURNING *`,
      {
        id,
        active: flag(patch.active),
        locationCode: patch.locationCode ?? null,
        locationName: patch.locationName ?? null,
        now: isoUtcNow(),
      },
    ),
  );
}

/** Pauses a target. Answers whether it was active until now. The service pauses one with `updateTrackedTarget`. */
export function deactivateTrackedTarget(workspace: WorkspaceStore, id: number): boolean {
  // `AND active = 1` limits the change to a target that is still active, so pausing twice leaves
  // the first `updated_at` in place.
  const paused = writeTx(workspace.db, () =>
    run(
      workspace.db,
      'UPDATE tracked_targets SET active = 0, updated_at = :now WHERE id = :id AND active = 1',
      { id, now: isoUtcNow() },
    ),
  );
  // No changed row means that the target was already paused or does not exist; the answer is false
  // for both.
  return paused > 0;
}

/** Deletes a target. Its rank observations stay, without a target. */
export function deleteTrackedTarget(workspace: WorkspaceStore, id: number): boolean {
  // `RETURNING` yields a row only if one was deleted, so an unknown id, or a second deletion,
  // answers false.
  return writeTx(
    workspace.db,
    () => get(workspace.db, 'DELETE FROM tracked_targets WHERE id = :id RETURNING site_uid', { id }) !== null,
  );
}
