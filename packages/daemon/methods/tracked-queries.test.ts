import { expect, test } from 'vitest';
import { insertRankObservation, listRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { upsertTrackedTarget } from '#engine/storage/workspace/tracked-targets.ts';
import { startWorld } from '#test/world/world.ts';

async function worldWithSite() {
  const world = await startWorld();
  const address = 'https://acme.example';
  const { site } = await world.call('sites.create', {
    slug: 'acme',
    name: 'Acme',
    domain: address,
    url: address,
  });
  return { ...world, siteUid: site.site_uid, workspace: world.service.context.stores.workspace };
}

test('a query is tracked once for each kind and place, however it is typed', async () => {
  const { call, siteUid } = await worldWithSite();
  const first = await call('trackedQueries.add', { siteUid, queries: [' Plumber  Perth ', 'plumber perth'] });
  expect(first.existing).toEqual([]);
  expect(first.added).toMatchObject([
    { kind: 'serp_google', locationCode: null, locationName: null, active: true },
    { kind: 'maps_grid', locationCode: null, locationName: null, active: true },
  ]);

  const search = { siteUid, kinds: ['serp_google' as const] };
  const again = { ...search, queries: ['PLUMBER perth', 'hot water'] };
  const second = await call('trackedQueries.add', again);
  expect(second.existing).toEqual([first.added[0]]);
  expect(second.added).toMatchObject([{ queryText: 'hot water' }]);
  // The site's own place, by its code.
  expect(await call('trackedQueries.add', { ...again, locationCode: 2036 })).toMatchObject({ added: [] });
  const fromPerth = { ...search, queries: ['hot water'], locationCode: 1000676, locationName: 'Perth' };
  expect((await call('trackedQueries.add', fromPerth)).added).toMatchObject([
    { locationCode: 1000676, locationName: 'Perth' },
  ]);
  await expect(call('trackedQueries.add', { siteUid, queries: [' '] })).rejects.toMatchObject({
    code: 'invalid_input',
  });
});

test('a query can be paused, moved and deleted, and its observations stay', async () => {
  const { call, siteUid, workspace } = await worldWithSite();
  const kinds = ['serp_google' as const];
  const { added } = await call('trackedQueries.add', { siteUid, queries: ['plumber'], kinds });
  const { id } = added[0]!;
  const fromPerth = { locationCode: 1000676, locationName: 'Perth' };
  const moved = await call('trackedQueries.update', { id, ...fromPerth });
  expect(moved.query).toMatchObject({ ...fromPerth, active: true });
  const paused = await call('trackedQueries.update', { id, active: false });
  expect(paused.query).toMatchObject({ ...fromPerth, active: false });
  expect((await call('trackedQueries.list', { siteUid })).queries).toEqual([]);
  expect(await call('trackedQueries.list', { siteUid, includePaused: true })).toEqual({
    queries: [paused.query],
    defaultLocationCode: 2036,
    languageCode: 'en',
  });

  const other = await call('trackedQueries.add', { siteUid, queries: ['plumber'], kinds });
  await expect(call('trackedQueries.update', { id, locationCode: null })).rejects.toMatchObject({
    code: 'conflict',
  });
  await call('trackedQueries.delete', { id: other.added[0]!.id });
  expect((await call('trackedQueries.update', { id, locationCode: null })).query).toMatchObject({
    locationCode: null,
    locationName: null,
  });

  const seen = { siteUid, targetId: id, observedDate: '2026-12-01', queryText: 'plumber', rankPos: 3 };
  insertRankObservation(workspace, { ...seen, kind: 'serp_google' });
  expect(await call('trackedQueries.delete', { id })).toEqual({ deleted: true });
  expect(await call('trackedQueries.delete', { id })).toEqual({ deleted: false });
  expect(listRankObservations(workspace, siteUid)).toMatchObject([{ target_id: null, rank_pos: 3 }]);
});

test('prompts for assistants and points of a map grid are no tracked queries', async () => {
  const { call, siteUid, workspace } = await worldWithSite();
  const target = { siteUid, queryText: 'plumber' };
  const prompt = upsertTrackedTarget(workspace, { ...target, targetKey: 'prompt', kind: 'ai_gemini' });
  upsertTrackedTarget(workspace, { ...target, targetKey: 'point', kind: 'maps_pin', gridRow: 0, gridCol: 0 });
  expect((await call('trackedQueries.list', { siteUid, includePaused: true })).queries).toEqual([]);
  expect(await call('trackedQueries.delete', { id: prompt.id })).toEqual({ deleted: false });
  await expect(call('trackedQueries.update', { id: prompt.id, active: false })).rejects.toMatchObject({
    code: 'not_found',
  });
});
