import { offsetKm } from '../flat-map.ts';
import type { LatLng, Locality } from './au-localities.ts';

/** A point this near to a suburb's middle belongs to it, also where the simplified outlines leave a gap. */
const NEAR_KM = 0.9;

/** The suburb that a point is in, or else the one whose middle is very near. */
export function findLocalityForCoord<Place extends Pick<Locality, 'center' | 'ring'>>(
  lat: number,
  lng: number,
  localities: readonly Place[],
): Place | null {
  const around = localities.find(({ ring }) => pointInRing(lat, lng, ring));
  if (around) return around;
  let nearest: Place | null = null;
  let nearestKm = NEAR_KM;
  for (const locality of localities) {
    const { east, north } = offsetKm(...locality.center, lat, lng);
    const distance = Math.hypot(east, north);
    if (distance < nearestKm) [nearest, nearestKm] = [locality, distance];
  }
  return nearest;
}

/** Counts the edges that a line from the point to the east crosses. */
export function pointInRing(lat: number, lng: number, ring: readonly LatLng[]): boolean {
  let isInside = false;
  let before = ring.at(-1);
  for (const here of ring) {
    const [latHere, lngHere] = here;
    const [latBefore, lngBefore] = before!;
    // Only an edge with ends on both sides is crossed, so its ends differ in latitude.
    if (latHere > lat !== latBefore > lat) {
      const crossing = lngHere + ((lngBefore - lngHere) * (lat - latHere)) / (latBefore - latHere);
      if (lng < crossing) isInside = !isInside;
    }
    before = here;
  }
  return isInside;
}
