/*
 * Checks places and the tracked targets that can point to them, through the functions of both
 * modules. The tests share one pattern: store a full record, store it again with less, and see
 * that what was left out went back to its default while the id stayed.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  deleteSiteLocation,
  getSiteLocation,
  listSiteLocations,
  upsertSiteLocation,
} from './site-locations.ts';
import {
  deactivateTrackedTarget,
  deleteTrackedTarget,
  getTrackedTarget,
  listTrackedTargets,
  type TrackedTargetInput,
  updateTrackedTarget,
  upsertTrackedTarget,
} from './tracked-targets.ts';

test('a place is replaced whole and stays with its site', () => {
  const store = workspaceStore();
  const [site, other] = [siteIn(store), siteIn(store)];
  // Sets values unlike the defaults, so that the replacement below shows them being reset.
  const first = upsertSiteLocation(store, {
    siteUid: site,
    label: 'Shop',
    gbpCid: '123',
    centerLat: -31.95,
    gridSize: 5,
    serviceAreas: ['Perth'],
    active: false,
  });
  expect(first.id).toMatch(/^loc_/);
  // The place is inactive, and the third argument asks for active ones alone.
  expect(listSiteLocations(store, site, true)).toEqual([]);
  // Names another site on purpose: the conflict branch does not write `site_uid`, so the place
  // stays where it was.
  const replaced = upsertSiteLocation(store, { id: first.id, siteUid: other, label: 'Bakery' });
  expect(replaced).toEqual({
    ...first,
    label: 'Bakery',
    gbp_cid: null,
    center_lat: null,
    grid_size: 7,
    grid_radius_km: 10,
    service_areas_json: '[]',
    active: 1,
  });
  expect(listSiteLocations(store, site, true)).toEqual([replaced]);
  // The database itself refuses a place whose site does not exist.
  expect(() => upsertSiteLocation(store, { siteUid: 'absent', label: 'Nowhere' })).toThrow('FOREIGN KEY');
});

test('a target is known by its key, replaced whole, paused and deleted', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const place = upsertSiteLocation(store, { siteUid: site, label: 'Shop' });
  const bread: TrackedTargetInput = {
    targetKey: 'bread',
    siteUid: site,
    kind: 'serp_google',
    queryText: 'bread',
  };
  // The code, the place and the flag are set here so that the last upsert can show them reset.
  const first = upsertTrackedTarget(store, {
    ...bread,
    locationId: place.id,
    locationCode: 2036,
    loadAio: true,
  });
  const grid = upsertTrackedTarget(store, { ...bread, targetKey: 'grid', kind: 'maps_grid', gridRow: 0 });
  // The optional tuple lets `ids()` call the listing with no third argument at all, rather than
  // with an explicit undefined.
  const ids = (...filter: [Parameters<typeof listTrackedTargets>[2]?]) =>
    listTrackedTargets(store, site, ...filter).map((target) => target.id);

  expect(ids()).toEqual([first.id, grid.id]);
  expect(ids('maps_grid')).toEqual([grid.id]);
  expect(ids({ locationId: place.id })).toEqual([first.id]);
  // An update is partial, unlike an upsert: the location code of 2036 survives.
  expect(updateTrackedTarget(store, first.id, { locationName: 'Perth' })).toMatchObject({
    location_name: 'Perth',
    location_code: 2036,
    active: 1,
  });

  expect(deactivateTrackedTarget(store, first.id)).toBe(true);
  // Pausing a paused target changes nothing, hence false.
  expect(deactivateTrackedTarget(store, first.id)).toBe(false);
  expect(ids('serp_google')).toEqual([]);
  // A bare kind lists active targets; the paused one shows when `activeOnly` is false.
  expect(ids({ kind: 'serp_google', activeOnly: false })).toEqual([first.id]);

  expect(deleteSiteLocation(store, place.id)).toBe(true);
  expect(deleteSiteLocation(store, place.id)).toBe(false);
  expect(getSiteLocation(store, place.id)).toBeNull();
  // The target outlives its place and loses the reference.
  expect(getTrackedTarget(store, first.id)?.location_id).toBeNull();

  // The same key finds the paused target, keeps its id, makes it active again and resets the
  // location code from 2036 to 0.
  expect(upsertTrackedTarget(store, bread)).toMatchObject({
    id: first.id,
    location_code: 0,
    location_name: '',
    load_aio: 0,
    force_web_search: 1,
    active: 1,
  });
  expect(deleteTrackedTarget(store, first.id)).toBe(true);
  // Even an empty update answers null once the target is gone.
  expect(updateTrackedTarget(store, first.id, {})).toBeNull();
});
