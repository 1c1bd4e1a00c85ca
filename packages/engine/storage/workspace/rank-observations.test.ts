/*
 * Checks what rank observations look like once stored and how they are filtered and ordered when
 * listed. Each test makes its own store and site, builds inputs through `observation`, which
 * supplies the required fields and lets a test override them, and reads the rows back with
 * `listRankObservations`.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  insertRankObservation,
  insertRankObservations,
  listRankObservations,
  type RankObservationInput,
} from './rank-observations.ts';
import { deleteTrackedTarget, upsertTrackedTarget } from './tracked-targets.ts';

function observation(siteUid: string, more: Partial<RankObservationInput> = {}): RankObservationInput {
  return { siteUid, observedDate: '2026-12-01', kind: 'serp_google', queryText: 'bread', ...more };
}

test('not found, not checked and not recorded stay null', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  // Only `aioPresent: false` was really observed, so it becomes 0, while fields left out become
  // null. Competitors are the exception: left out, they are stored as an empty JSON list.
  insertRankObservation(store, observation(site, { rankPos: null, aioPresent: false }));
  expect(listRankObservations(store, site)).toEqual([
    expect.objectContaining({
      rank_pos: null,
      aio_present: 0,
      aio_cited: null,
      own_reviews: null,
      reused_from_cache: null,
      top3_competitors_json: '[]',
    }),
  ]);
});

// The first two rows show a fraction becoming a whole number and a negative cost becoming 0. The
// last two share one cost, so only the cache flag can explain the difference.
test.each([
  [{ costMicros: 2.5 }, 3],
  [{ costMicros: -4 }, 0],
  [{ costMicros: 1500, reusedFromCache: false }, 1500],
  [{ costMicros: 1500, reusedFromCache: true }, 0],
])('cost of %j is stored as %i', (cost, stored) => {
  const store = workspaceStore();
  const site = siteIn(store);
  insertRankObservation(store, observation(site, cost));
  expect(listRankObservations(store, site)[0]?.cost_micros).toBe(stored);
});

test('a batch with an impossible position stores nothing', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  // Position 1 is valid and is inserted before 0 throws, so the empty list below proves a rollback
  // and not just an early refusal.
  const batch = [1, 0, 3].map((rankPos) => observation(site, { rankPos }));
  expect(() => insertRankObservations(store, batch)).toThrow('rank_pos must be positive or null (never 0).');
  expect(listRankObservations(store, site)).toEqual([]);
  expect(insertRankObservations(store, [])).toEqual([]);
});

test('observations are listed latest first and outlive their target', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const target = upsertTrackedTarget(store, {
    targetKey: 'k',
    siteUid: site,
    kind: 'maps_pin',
    queryText: 'bread',
  });
  const [old, pin, last] = insertRankObservations(store, [
    observation(site, { observedDate: '2026-11-01' }),
    observation(site, { kind: 'maps_pin', targetId: target.id }),
    observation(site),
  ]);
  const ids = (filter?: Parameters<typeof listRankObservations>[2]) =>
    listRankObservations(store, site, filter).map((row) => row.id);
  // `last` and `pin` share a day, so the higher id, inserted later, comes first.
  expect(ids()).toEqual([last, pin, old]);
  // A limit below 1 is raised to 1, so 0 means neither none nor unlimited.
  expect(ids({ limit: 0 })).toEqual([last]);
  expect(ids({ kind: 'maps_pin' })).toEqual([pin]);
  expect(ids({ endDate: '2026-11-30' })).toEqual([old]);
  // `pin` and `last` both fall in the date range; the target filter is what leaves `pin` alone.
  expect(ids({ startDate: '2026-11-02', targetId: target.id })).toEqual([pin]);
  deleteTrackedTarget(store, target.id);
  // Deleting the target clears the link but leaves the observation itself.
  expect(listRankObservations(store, site, { kind: 'maps_pin' })[0]?.target_id).toBeNull();
});
