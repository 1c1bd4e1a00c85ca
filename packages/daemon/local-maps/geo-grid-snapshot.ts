import {
  getSiteLocation,
  listSiteLocations,
  type SiteLocationRow,
} from '#engine/storage/workspace/site-locations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GeoGridPin, GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { KM_PER_DEGREE_NORTH } from '#shared/flat-map.ts';
import { requireLocation } from '../sites/require-location.ts';
import { requireSite } from '../sites/require-site.ts';
import { gridLocation } from './grid-location.ts';
import { rankHistory } from './rank-history.ts';
import { listRivalRanks } from './rival-ranks.ts';
import { averageRank, countAmongFirst, listGridQueries, listStoredGrids } from './stored-grids.ts';

/** A stored map grid: the latest one, unless a search or a day is named. */
export function geoGridSnapshot(
  { workspace }: { workspace: WorkspaceStore },
  { siteUid, queryText, locationId, observedDate }: DaemonInput<'geoGrid.snapshot'>,
): GeoGridSnapshot {
  const site = requireSite(workspace, { siteUid });
  const asked = locationId ? requireLocation(workspace, siteUid, locationId) : null;
  const queries = listGridQueries(workspace, siteUid, asked?.id ?? null);
  const asTyped = queries.find((query) => normalizeKeyword(query) === normalizeKeyword(queryText ?? ''));
  const query = asTyped ?? (queryText || queries[0]);
  const grids = query ? listStoredGrids(workspace, siteUid, query, asked?.id ?? null) : [];
  // Searches are checked on days of their own, so the day chosen for one may lie between two of another.
  const grid = (observedDate && grids.findLast(({ date }) => date <= observedDate)) || grids.at(-1);
  const location =
    asked ??
    (grid?.locationId ? getSiteLocation(workspace, grid.locationId) : null) ??
    gridLocation(listSiteLocations(workspace, siteUid, true));
  const rivalRanks = listRivalRanks(workspace, siteUid);
  const pins = grid?.pins.map(({ key: _key, ...pin }) => pin) ?? [];
  const hits = (lastRank: number) => (pins.length === 0 ? null : countAmongFirst(pins, lastRank));
  return {
    siteUid,
    location,
    availableDates: grids.map(({ date }) => date),
    availableQueries: queries.sort(),
    selectedDate: grid?.date ?? null,
    selectedQuery: query ?? null,
    ...layoutOf(pins, location),
    isSabHiddenAddress: location?.is_sab_hidden_address === 1,
    pins,
    top3HitCount: hits(3),
    top10HitCount: hits(10),
    totalPins: pins.length,
    avgRank: averageRank(pins),
    competitorHistory: rankHistory(workspace, site, grids, (date, { key }) =>
      rivalRanks.get(`${date} ${key}`),
    ),
  };
}

/**
 * The size, radius and centre that the points were laid out with, read from the points themselves: the place of business
 * may have moved since, or have got another radius.
 */
function layoutOf(pins: readonly GeoGridPin[], location: SiteLocationRow | null) {
  const last = Math.max(...pins.map(({ row, col }) => Math.max(row, col)));
  const gridSize = (pins.length > 0 ? last > 4 : location?.grid_size !== 5) ? (7 as const) : (5 as const);
  const middle = (gridSize - 1) / 2;
  const north = lineThrough(pins.map(({ row, lat }) => [row, lat]));
  const east = lineThrough(pins.map(({ col, lng }) => [col, lng]));
  if (!north || !east) {
    return {
      gridSize,
      radiusKm: location?.grid_radius_km ?? 10,
      centerLat: location?.center_lat ?? null,
      centerLng: location?.center_lng ?? null,
    };
  }
  return {
    gridSize,
    radiusKm: Number((Math.abs(north.step) * middle * KM_PER_DEGREE_NORTH).toFixed(1)),
    centerLat: Number((north.start + north.step * middle).toFixed(6)),
    centerLng: Number((east.start + east.step * middle).toFixed(6)),
  };
}

/** Where a line of evenly spaced points starts and how far apart they are; null when only one of them is known. */
function lineThrough(points: [place: number, degrees: number][]): { start: number; step: number } | null {
  const [first, ...others] = points.sort(([a], [b]) => a - b);
  const last = others.at(-1);
  if (!first || !last || first[0] === last[0]) return null;
  const step = (last[1] - first[1]) / (last[0] - first[0]);
  return { start: first[1] - step * first[0], step };
}
