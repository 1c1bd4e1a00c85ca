/*
 * Puts together what the map view of one site needs: its flags, the centre of its grid, the
 * searches tracked on the map and the latest check of each active one. It only reads from the
 * workspace. Both lists pass through one shared room filter, so what the first takes up is gone
 * for the second, and their order matters.
 */
import { all } from '#engine/storage/query.ts';
import type { RankObservationRow } from '#engine/storage/workspace/rank-observations.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import { listTrackedTargets } from '#engine/storage/workspace/tracked-targets.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SiteLocalMaps } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { roomInAnswer } from '../server/record-size.ts';
import { requireSite } from '../sites/require-site.ts';
import { gridLocation } from './grid-location.ts';

/** What a site is tracked for on the map, where it stood there last, and the centre of its grid. */
export function siteLocalMaps(workspace: WorkspaceStore, siteUid: string): SiteLocalMaps {
  const site = requireSite(workspace, { siteUid });
  const location = gridLocation(listSiteLocations(workspace, siteUid, true));
  // Compared with 1 because the store keeps a number; without any place this is false, not
  // undefined.
  const isSabHiddenAddress = location?.is_sab_hidden_address === 1;
  // Made once per answer: a filter for each list would let the two together outgrow it.
  const hasRoom = roomInAnswer();
  return {
    siteUid,
    hasGbp: site.has_gbp === 1,
    hasLocalGrid: site.has_local_grid === 1,
    isSabHiddenAddress,
    gridCenter:
      location?.center_lat == null || location.center_lng == null
        ? null
        : {
            locationId: location.id,
            label: location.label,
            lat: location.center_lat,
            lng: location.center_lng,
            radiusKm: location.grid_radius_km,
            gridSize: location.grid_size === 7 ? 7 : 5,
            isSabHiddenAddress,
          },
    // The searches come first: without them none could be chosen again, while a point's rank is in its grid too.
    targets: [
      ...listTrackedTargets(workspace, siteUid, 'maps_grid'),
      ...listTrackedTargets(workspace, siteUid, 'maps_pin'),
    ].filter(hasRoom),
    latestByTarget: latestOnMap(workspace, siteUid).filter(hasRoom),
  };
}

/**
 * Takes one check per active map search. Of two on the same day the higher id wins, and a search
 * that was never checked is left out by the join.
 */
function latestOnMap({ db }: WorkspaceStore, siteUid: string): RankObservationRow[] {
  return all(
    db,
    `SELECT observation.* FROM tracked_targets AS target JOIN rank_observations AS observation
       ON observation.id = (
         SELECT id FROM rank_observations WHERE target_id = target.id ORDER BY observed_date DESC, id DESC LIMIT 1
       )
     WHERE target.site_uid = :siteUid AND target.kind IN ('maps_grid', 'maps_pin') AND target.active = 1
     ORDER BY target.id`,
    { siteUid },
  );
}
