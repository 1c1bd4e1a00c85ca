import type { TrackedQuery } from '#bridge/calls/places-calls.ts';

/** What a search is checked for. */
export const KIND_LABEL: Readonly<Record<TrackedQuery['kind'], string>> = {
  serp_google: 'Search + AI Overview',
  maps_grid: 'Maps grid',
  maps_pin: 'Maps pin',
};

/** Where it is searched from, unless that is the site's own place. */
export function locationLabel({ locationCode, locationName }: TrackedQuery): string | undefined {
  return locationCode === null ? undefined : (locationName ?? String(locationCode));
}
