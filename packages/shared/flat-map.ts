// The land around a place as a flat map, which is good to a few metres within a city.

export const KM_PER_DEGREE_NORTH = 110.574;
/** At the equator */
const KM_PER_DEGREE_EAST = 111.32;

/** How far a place is from another, in kilometres. */
export function offsetKm(lat: number, lng: number, fromLat: number, fromLng: number) {
  return {
    east: (lng - fromLng) * kmPerDegreeEast(fromLat),
    north: (lat - fromLat) * KM_PER_DEGREE_NORTH,
  };
}

/** The place that lies so many kilometres to the east and to the north of another. */
export function placeAt(fromLat: number, fromLng: number, east: number, north: number) {
  return { lat: fromLat + north / KM_PER_DEGREE_NORTH, lng: fromLng + east / kmPerDegreeEast(fromLat) };
}

function kmPerDegreeEast(lat: number): number {
  return KM_PER_DEGREE_EAST * Math.cos((lat * Math.PI) / 180);
}
