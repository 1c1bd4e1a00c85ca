import {
  deleteSiteLocation,
  getSiteLocation,
  type SiteLocationInput,
  type SiteLocationRow,
  upsertSiteLocation,
} from '#engine/storage/workspace/site-locations.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { validateCoordinates } from '#shared/validate-coordinates.ts';
import { isGridRadius } from '#shared/validate-grid-area.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { ServiceContext } from '../service-context.ts';
import { followSettings } from './follow-settings.ts';
import { requireLocation } from './require-location.ts';
import { requireSite } from './require-site.ts';

/** Adds a location, or changes what is given of the one with this id. */
export function saveLocation(
  service: ServiceContext,
  input: DaemonInput<'locations.upsert'>,
): SiteLocationRow {
  const { workspace } = service.stores;
  const site = requireSite(workspace, input);
  const saved = input.id === undefined ? null : requireLocation(workspace, site.site_uid, input.id);
  const place = { ...(saved && asInput(saved)), ...input, label: required(input.label, 'label') };
  assertOnMap(place);
  assertShortEnough(place, 'The location');
  const location = upsertSiteLocation(workspace, place);
  // The places' service areas are among the terms by which the site's searches are sorted.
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

/** Map checks are paid for at points all around the centre, so there has to be something there. */
function assertOnMap({ centerLat = null, centerLng = null, gridRadiusKm }: SiteLocationInput): void {
  const isUnknown = centerLat === null && centerLng === null;
  const problem = isUnknown ? null : validateCoordinates(centerLat ?? Number.NaN, centerLng ?? Number.NaN);
  if (problem) throw new AppError('invalid_input', problem, { field: 'centerLat' });
  if (gridRadiusKm !== undefined && !isGridRadius(gridRadiusKm)) {
    throw new AppError('invalid_input', 'The radius must be from 1 to 80 km.', { field: 'gridRadiusKm' });
  }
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
