import { placeAt } from '#shared/flat-map.ts';
import type { GridLayout } from '../../local-maps/grid-layout.ts';

export interface GridPoint {
  /** Both from 0, from the north-west. */
  row: number;
  col: number;
  /** Latitude and longitude, joined by a comma. */
  coordinate: string;
}

/** The points of a square grid, whose outer rows and columns lie at the radius from its centre. */
export function gridPoints({ centerLat, centerLng, gridSize, radiusKm }: GridLayout): GridPoint[] {
  const middle = (gridSize - 1) / 2;
  const step = radiusKm / middle;
  return Array.from({ length: gridSize ** 2 }, (_, at) => {
    const [row, col] = [Math.floor(at / gridSize), at % gridSize];
    const { lat, lng } = placeAt(centerLat, centerLng, (col - middle) * step, (middle - row) * step);
    return { row, col, coordinate: `${lat.toFixed(6)},${lng.toFixed(6)}` };
  });
}
