import { all, get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { GeoGridPin } from '#shared/daemon-registry/outputs/geo-grid.ts';
import type { AnswersSeen } from '#shared/reports/pitch/pitch-facts.ts';
import { listStoredGrids } from '../local-maps/stored-grids.ts';

export interface SearchResult {
  query: string;
  /** Null when the site isn't on the first page. */
  rank: number | null;
  /** Null when nobody looked for an AI Overview. */
  hasOverview: boolean | null;
  /** Null when there is none, or none that could be read. */
  isCited: boolean | null;
}

/** What was found last for each search, as far as that was on a day or later. */
export function searchResults({ db }: WorkspaceStore, siteUid: string, since = ''): SearchResult[] {
  const rows = all<{ query: string; rank: number | null; present: 0 | 1 | null; cited: 0 | 1 | null }>(
    db,
    `SELECT query_text AS query, rank_pos AS rank, aio_present AS present, aio_cited AS cited
     FROM rank_observations WHERE observed_date >= :since AND id IN (
       SELECT max(id) FROM rank_observations WHERE site_uid = :siteUid AND kind = 'serp_google' GROUP BY query_text
     ) ORDER BY id`,
    { siteUid, since },
  );
  const known = (flag: 0 | 1 | null) => (flag === null ? null : flag === 1);
  return rows.map(({ query, rank, present, cited }) => ({
    ...{ query, rank },
    hasOverview: known(present),
    isCited: known(cited),
  }));
}

/** How many AI Overviews there were and how many cite the site; null where no search tells. */
export function countOverviews(results: readonly SearchResult[]): AnswersSeen {
  const looked = results.filter(({ hasOverview }) => hasOverview !== null);
  const told = looked.filter(({ hasOverview, isCited }) => !hasOverview || isCited !== null);
  return {
    checked: looked.length,
    present: looked.length === 0 ? null : looked.filter(({ hasOverview }) => hasOverview).length,
    cited: told.length === 0 ? null : told.filter(({ isCited }) => isCited).length,
  };
}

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
  const grid = last && listStoredGrids(workspace, siteUid, last.query, null, last.date)[0];
  return grid ? { query: last.query, pins: grid.pins } : null;
}

export function countTop3(pins: readonly GeoGridPin[]): number {
  return pins.filter(({ rankPos }) => rankPos !== null && rankPos <= 3).length;
}
