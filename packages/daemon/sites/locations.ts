import {
  deleteSiteLocation,
  getSiteLocation,
  type SiteLocationInput,
  type SiteLocationRow,
  upsertSiteLocation,
} from '#engine/storage/workspace/places.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceContext } from '../service-context.ts';
import { followSettings } from './follow-settings.ts';
import { requireSite } from './require-site.ts';

/** Adds a location, or changes what is given of the one with this id. */
export function saveLocation(
  service: ServiceContext,
  input: DaemonInput<'locations.upsert'>,
): SiteLocationRow {
  const { workspace } = service.stores;
  const site = requireSite(workspace, input);
  const saved = input.id === undefined ? null : getSiteLocation(workspace, input.id);
  if (input.id !== undefined && saved?.site_uid !== site.site_uid) {
    throw new AppError('not_found', 'That location is not on this site.', { id: input.id });
  }
  const location = upsertSiteLocation(workspace, { ...(saved && asInput(saved)), ...input });
  // Its service areas may be the site's.
  followSettings(service, site);
  return location;
}

/** Answers whether there was such a location. */
export function deleteLocation(service: ServiceContext, id: string): boolean {
  const { workspace } = service.stores;
  const location = getSiteLocation(workspace, id);
  if (!location) return false;
  const site = requireSite(workspace, { siteUid: location.site_uid });
  const deleted = deleteSiteLocation(workspace, id);
  followSettings(service, site);
  return deleted;
}

function asInput(location: SiteLocationRow): SiteLocationInput {
  return {
    id: location.id,
    siteUid: location.site_uid,
    label: location.label,
    gbpCid: location.gbp_cid,
    gbpPlaceId: location.gbp_place_id,
    gbpResourceName: location.gbp_resource_name,
    gbpUtmCampaign: location.gbp_utm_campaign,
    isSabHiddenAddress: location.is_sab_hidden_address === 1,
    centerLat: location.center_lat,
    centerLng: location.center_lng,
    gridSize: location.grid_size,
    gridRadiusKm: location.grid_radius_km,
    serviceAreas: JSON.parse(location.service_areas_json),
    active: location.active === 1,
  };
}
