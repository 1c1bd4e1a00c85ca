import type { SiteLocationRow } from '#engine/storage/workspace/site-locations.ts';

/** The place around which grids are laid: the first that has coordinates, or else the first. */
export function gridLocation(locations: readonly SiteLocationRow[]): SiteLocationRow | null {
  return (
    locations.find(({ center_lat, center_lng }) => center_lat !== null && center_lng !== null) ??
    locations[0] ??
    null
  );
}
