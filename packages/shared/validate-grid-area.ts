import { validateCoordinates } from './validate-coordinates.ts';

interface GridAreaProblem {
  field: 'centerLat' | 'radiusKm';
  text: string;
}

/** Maps end there. Nearer to the poles the points of a grid would lie on top of each other. */
const HIGHEST_LATITUDE = 85;

/** The first reason why no Maps grid can be checked there; null when one can. */
export function validateGridArea(
  centerLat: number,
  centerLng: number,
  radiusKm: number,
): GridAreaProblem | null {
  const problem = validateCoordinates(centerLat, centerLng);
  if (problem) return { field: 'centerLat', text: problem };
  if (Math.abs(centerLat) > HIGHEST_LATITUDE) {
    const text = `Maps grids need a latitude between -${HIGHEST_LATITUDE} and ${HIGHEST_LATITUDE}.`;
    return { field: 'centerLat', text };
  }
  if (isGridRadius(radiusKm)) return null;
  return { field: 'radiusKm', text: 'Enter a Maps radius between 1 and 80 km.' };
}

/** Whether a Maps grid may reach that far from its centre. */
export function isGridRadius(km: number): boolean {
  return km >= 1 && km <= 80;
}
