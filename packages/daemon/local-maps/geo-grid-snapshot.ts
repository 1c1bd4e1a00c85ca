/*
 * Chooses one stored map grid from an optional search, place and day, and builds the whole answer
 * around it. The place narrows the searches, the search selects the grids, and the day picks one
 * of those; what isn't asked for falls back to a default. The chosen grid's points decide the
 * layout that is told, and the place's own settings fill in where the points can't tell it.
 */
import {
  getSiteLocation,
  listSiteLocations,
  type SiteLocationRow,
} from '#engine/storage/workspace/site-locations.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GeoGridPin, GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { requireLocation } from '../sites/require-location.ts';
import { requireSite } from '../sites/require-site.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { areaOf, sizeOf } from './grid-area.ts';
import { gridLocation } from './grid-location.ts';
import { rankHistory } from './rank-history.ts';
import { listRivalRanks } from './rival-ranks.ts';
import { averageRank, countAmongFirst, listGridQueries, listStoredGrids } from './stored-grids.ts';

/** A stored map grid: the latest one, unless a search or a day is named. */
export function geoGridSnapshot(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  { siteUid, queryText, locationId, observedDate }: DaemonInput<'geoGrid.snapshot'>,
): GeoGridSnapshot {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const asked = locationId ? requireLocation(workspace, siteUid, locationId) : null;
  const queries = listGridQueries(workspace, siteUid, asked?.id ?? null);
  const asTyped = queries.find((query) => normalizeKeyword(query) === normalizeKeyword(queryText ?? ''));
  // A text that matches no stored search is kept as typed and doesn't give way to the default.
  // `queries[0]` has to be read before `sort()` below reorders the same array, or the default
  // would be the first by alphabet.
  const query = asTyped ?? (queryText || queries[0]);
  // The choice below needs these oldest first. With grids of 1, 8 and 15 November, asking for the
  // 10th gives the 8th, and asking for a day before the 1st gives the latest, the 15th.
  const grids = query ? listStoredGrids(workspace, siteUid, query, asked?.id ?? null) : [];
  // Searches are checked on days of their own, so the day chosen for one may lie between two of another.
  const grid = (observedDate && grids.findLast(({ date }) => date <= observedDate)) || grids.at(-1);
  const location =
    asked ??
    (grid?.locationId ? getSiteLocation(workspace, grid.locationId) : null) ??
    gridLocation(listSiteLocations(workspace, siteUid, true));
  const rivalRanks = listRivalRanks(workspace, siteUid);
  // The keys stay out of the answer, but `rankHistory` gets the grid with them, since rivals'
  // ranks are looked up by date and key.
  const pins = grid?.pins.map(({ key: _key, ...pin }) => pin) ?? [];
  // Null says that there are no points; 0 says that there are some, but none ranks so high.
  const hits = (lastRank: number) => (pins.length === 0 ? null : countAmongFirst(pins, lastRank));
  return {
    siteUid,
    location,
    availableDates: [...new Set(grids.map(({ date }) => date))],
    availableQueries: queries.sort(),
    selectedDate: grid?.date ?? null,
    selectedQuery: query ?? null,
    ...layoutOf(pins, location),
    isSabHiddenAddress: location?.is_sab_hidden_address === 1,
    pins,
    top3HitCount: hits(3),
    top10HitCount: hits(10),
    totalPins: pins.length,
    avgRank: grid ? averageRank(grid.pins) : null,
    competitorHistory: grid
      ? rankHistory(stores, site, { grids, shown: grid }, (date, { key }) => rivalRanks.get(`${date} ${key}`))
      : [],
  };
}

/** As the points were laid out, or else as the next ones will be. */
function layoutOf(pins: readonly GeoGridPin[], location: SiteLocationRow | null) {
  // `sizeOf` would answer 5 for an empty list, so without points the place's setting decides, and
  // 7 is the default.
  return {
    gridSize: pins.length > 0 ? sizeOf(pins) : location?.grid_size === 5 ? (5 as const) : (7 as const),
    ...(areaOf(pins) ?? {
      radiusKm: location?.grid_radius_km ?? 10,
      centerLat: location?.center_lat ?? null,
      centerLng: location?.center_lng ?? null,
    }),
  };
}
