import table from './au-localities.json' with { type: 'json' };

/** Latitude first, then longitude, as everywhere. */
export type LatLng = readonly [lat: number, lng: number];

/** A suburb, or a few that the statistics count as one. */
export interface Locality {
  /** Its number in the national statistics, which no other has. */
  code: string;
  name: string;
  state: string;
  postcode: string;
  /** The city it was chosen for. */
  metro: string;
  /** A point well inside, for its name. */
  center: LatLng;
  /** Its simplified outline, closed: the last point is the first. */
  ring: readonly LatLng[];
}

/** Australian suburbs in and around the larger cities, by state, city and name. */
export const AU_LOCALITIES = table.localities as unknown as readonly Locality[];
