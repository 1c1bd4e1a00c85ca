import type { GeoGridPin } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { KM_PER_DEGREE_NORTH, offsetKm } from '#shared/flat-map.ts';
import type { GridLayout } from './grid-layout.ts';

type GridArea = Omit<GridLayout, 'gridSize'>;
type Points = readonly Pick<GeoGridPin, 'row' | 'col' | 'lat' | 'lng'>[];

/** A centre that was set right by a few streets leaves the area as it is. So much of the radius may it be. */
const SAME_AREA = 1 / 5;

/**
 * The area that points were laid over, read from the points themselves: the place of business may have moved since, or
 * have got another radius. Null where they don't tell.
 */
export function areaOf(pins: Points): GridArea | null {
  const north = lineThrough(pins.map(({ row, lat }) => [row, lat]));
  const east = lineThrough(pins.map(({ col, lng }) => [col, lng]));
  if (!north || !east) return null;
  const middle = (sizeOf(pins) - 1) / 2;
  return {
    radiusKm: Number((Math.abs(north.step) * middle * KM_PER_DEGREE_NORTH).toFixed(1)),
    centerLat: Number((north.start + north.step * middle).toFixed(6)),
    centerLng: Number((east.start + east.step * middle).toFixed(6)),
  };
}

/** How many points a side has, also while some are missing. */
export function sizeOf(pins: Points): 5 | 7 {
  return Math.max(...pins.map(({ row, col }) => Math.max(row, col))) > 4 ? 7 : 5;
}

/** Whether ranks in two grids can be compared. Where nobody knows the area, they were always taken for such. */
export function isSameArea(one: GridArea | null, other: GridArea | null): boolean {
  if (!one || !other) return true;
  const { east, north } = offsetKm(one.centerLat, one.centerLng, other.centerLat, other.centerLng);
  const most = SAME_AREA * Math.min(one.radiusKm, other.radiusKm);
  return Math.hypot(east, north) <= most && Math.abs(one.radiusKm - other.radiusKm) <= most;
}

/** Where a line of evenly spaced points starts and how far apart they are; null when only one of them is known. */
function lineThrough(points: [place: number, degrees: number][]): { start: number; step: number } | null {
  const [first, ...others] = points.sort(([a], [b]) => a - b);
  const last = others.at(-1);
  if (!first || !last || first[0] === last[0]) return null;
  const step = (last[1] - first[1]) / (last[0] - first[0]);
  return { start: first[1] - step * first[0], step };
}
