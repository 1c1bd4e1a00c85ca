import { KM_PER_DEGREE_NORTH } from '#shared/localities/find-locality.ts';
import type { GridLayout } from '../../local-maps/pin-key.ts';

export interface GridPoint {
  /** Both from 0, from the north-west. */
  row: number;
  col: number;
  /** Latitude and longitude, joined by a comma. */
  coordinate: string;
}

/** The points of a square grid, whose outer rows lie at the radius from its centre. */
export function gridPoints({ centerLat, centerLng, gridSize, radiusKm }: GridLayout): GridPoint[] {
  const middle = (gridSize - 1) / 2;
  const step = radiusKm / middle / KM_PER_DEGREE_NORTH;
  const eastward = step / Math.cos((centerLat * Math.PI) / 180);
  return Array.from({ length: gridSize ** 2 }, (_, at) => {
    const [row, col] = [Math.floor(at / gridSize), at % gridSize];
    const there = [centerLat + (middle - row) * step, centerLng + (col - middle) * eastward];
    return { row, col, coordinate: there.map((degrees) => degrees.toFixed(6)).join(',') };
  });
}
