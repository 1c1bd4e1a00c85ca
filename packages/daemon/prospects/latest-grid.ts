import { get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { GeoGridPin } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { listStoredGrids } from '../local-maps/stored-grids.ts';

export interface MapGrid {
  query: string;
  pins: GeoGridPin[];
}

/** The map grid that was checked last, if that was on a day or later. */
export function latestGrid(workspace: WorkspaceStore, siteUid: string, since = ''): MapGrid | null {
  const last = get<{ query: string; date: string }>(
    workspace.db,
    `SELECT query_text AS query, observed_date AS date FROM rank_observations
     WHERE site_uid = :siteUid AND kind = 'maps_pin' AND observed_date >= :since
     ORDER BY observed_date DESC, id DESC LIMIT 1`,
    { siteUid, since },
  );
  const grid = last && listStoredGrids(workspace, siteUid, last.query, null, last.date).at(-1);
  return grid ? { query: last.query, pins: grid.pins } : null;
}
