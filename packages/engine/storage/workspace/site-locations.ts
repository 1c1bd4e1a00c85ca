/*
 * Keeps the places of business of a site and the settings of their map grids. `upsertSiteLocation`
 * takes a whole place and fills in defaults before the SQL runs, so the same values reach the
 * insert and the conflict branch. The other functions read or delete by id, or list by site. Flags
 * are stored as 0 or 1 and service areas as JSON text, so rows differ in shape from the input.
 */
import type { SiteLocation } from '#shared/daemon-registry/outputs/site-locations.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** A place of business: its Google Business Profile and the centre of its map grid. */
export type SiteLocationRow = SiteLocation;

/** A whole place: what is left out takes its default, also on a place that had another value. */
export interface SiteLocationInput
  extends Optional<{
    /** Left out for a new place. */
    id: string;
    /**
     * Left out and null are the same for the nullable fields here: both store null and clear an
     * earlier value.
     */
    gbpCid: string | null;
    gbpPlaceId: string | null;
    gbpResourceName: string | null;
    gbpUtmCampaign: string | null;
    /**
     * Left out counts as false and is stored as 0.
     */
    isSabHiddenAddress: boolean;
    centerLat: number | null;
    centerLng: number | null;
    /**
     * Left out, it becomes 7, also on a place that had 5.
     */
    gridSize: number;
    /**
     * Left out, it becomes 10.
     */
    gridRadiusKm: number;
    /**
     * Left out, it is stored as the empty list `[]`, not as null.
     */
    serviceAreas: string[];
    /**
     * Just an explicit false pauses a place. An upsert that leaves this out makes a paused place
     * active again.
     */
    active: boolean;
  }> {
  /**
   * Decides the site of a new place; ignored when the id already exists.
   */
  siteUid: string;
  label: string;
}

/** Adds a place or replaces the one with this id, which stays with its site. */
export function upsertSiteLocation(workspace: WorkspaceStore, place: SiteLocationInput): SiteLocationRow {
  // The conflict branch names every column it replaces and omits `site_uid` and `created_at`,
  // which therefore keep their first values. A column added to the insert must be added there too,
  // or replacing a place would leave its old value. The id falls back with `||`, so an empty one
  // also gets a new `loc_` id.
  return writeTx(
    workspace.db,
    () =>
      get<SiteLocationRow>(
        workspace.db,
        `INSERT INTO site_locations (id, site_uid, label, gbp_cid, gbp_place_id, gbp_resource_name,
           gbp_utm_campaign, is_sab_hidden_address, center_lat, center_lng, grid_size, grid_radius_km,
           service_areas_json, active, created_at)
         VALUES (:id, :siteUid, :label, :gbpCid, :gbpPlaceId, :gbpResourceName,
           :gbpUtmCampaign, :isSabHiddenAddress, :centerLat, :centerLng, :gridSize, :gridRadiusKm,
           :serviceAreas, :active, :now)
         ON CONFLICT (id) DO UPDATE SET
           label = excluded.label, gbp_cid = excluded.gbp_cid, gbp_place_id = excluded.gbp_place_id,
           gbp_resource_name = excluded.gbp_resource_name, gbp_utm_campaign = excluded.gbp_utm_campaign,
           is_sab_hidden_address = excluded.is_sab_hidden_address, center_lat = excluded.center_lat,
           center_lng = excluded.center_lng, grid_size = excluded.grid_size,
           grid_radius_km = excluded.grid_radius_km, service_areas_json = excluded.service_areas_json,
           active = excluded.active
         RETURNING *`,
        {
          id: place.id || `loc_${uuidv7()}`,
          siteUid: place.siteUid,
          label: place.label,
          gbpCid: place.gbpCid ?? null,
          gbpPlaceId: place.gbpPlaceId ?? null,
          gbpResourceName: place.gbpResourceName ?? null,
          gbpUtmCampaign: place.gbpUtmCampaign ?? null,
          isSabHiddenAddress: place.isSabHiddenAddress ? 1 : 0,
          centerLat: place.centerLat ?? null,
          centerLng: place.centerLng ?? null,
          gridSize: place.gridSize ?? 7,
          gridRadiusKm: place.gridRadiusKm ?? 10,
          serviceAreas: JSON.stringify(place.serviceAreas ?? []),
          active: place.active === false ? 0 : 1,
          now: isoUtcNow(),
        },
      )!,
  );
}

/** A site's places, oldest first. */
export function listSiteLocations(
  workspace: WorkspaceStore,
  siteUid: string,
  activeOnly = false,
): SiteLocationRow[] {
  // With `activeOnly` 0, `NOT 0` is true and each place of the site passes; with 1, the row's own
  // `active = 1` decides.
  return all(
    workspace.db,
    `SELECT * FROM site_locations WHERE site_uid = :siteUid AND (active = 1 OR NOT :activeOnly)
     ORDER BY created_at`,
    { siteUid, activeOnly: activeOnly ? 1 : 0 },
  );
}

/**
 * Finds inactive places too.
 */
export function getSiteLocation(workspace: WorkspaceStore, id: string): SiteLocationRow | null {
  return get(workspace.db, 'SELECT * FROM site_locations WHERE id = :id', { id });
}

/** Deletes a place. Its tracked targets stay, without a place. */
export function deleteSiteLocation(workspace: WorkspaceStore, id: string): boolean {
  // RETURNING yields a row when one was deleted, so a null result means there was no such place.
  return writeTx(
    workspace.db,
    () => get(workspace.db, 'DELETE FROM site_locations WHERE id = :id RETURNING site_uid', { id }) !== null,
  );
}
