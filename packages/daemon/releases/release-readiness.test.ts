/*
 * Follows one release through a simulated world, from logging to a final read-back, and checks the
 * stored readiness and the Inbox along the way. The world holds search figures for the whole span
 * from the start, but the release has no ready date until a run has collected them, so the order
 * of log, backfill, clock and snapshot matters. Between the two runs the ready date stays the
 * same; only the final flag and the Inbox item change.
 */
import { expect, test } from 'vitest';
import { getRelease } from '#engine/storage/workspace/releases.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';

test('once the figures after a release have come in, the Inbox asks for its verdict', async () => {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const { call, google, service, clock } = world;
  const { workspace } = service.context.stores;
  const property = 'sc-domain:north.example';
  const siteUid = siteIn(workspace, { slug: 'north', gsc_property: property });
  const search = {
    query: 'plumber',
    page: 'https://north.example/',
    clicks: 12,
    impressions: 50,
    position: 2,
  };
  google.searchConsole.properties.push({
    siteUrl: property,
    searches: everyDay('2026-10-01', '2026-12-12', [search]),
  });
  const { release } = await call('releases.manage', {
    action: 'log',
    siteUid,
    releaseDate: '2026-11-24',
    label: 'New menu',
  });
  const verdicts = async () =>
    (await call('inbox.list', { siteUid })).items.filter(({ kind }) => kind === 'verdict_ready').length;
  expect(release.verdict_ready_date).toBeNull();

  await call('runs.gscBackfill', { siteUid, months: 2 });
  expect(getRelease(workspace, release.id)).toMatchObject({
    verdict_is_final: 0,
    verdict_ready_date: '2026-12-11',
  });
  expect(await verdicts()).toBe(0);

  // The clock has to pass the ready date before the snapshot, as that run is expected to turn the
  // flag final.
  clock.set('2026-12-12T22:00:00Z');
  await call('runs.snapshot', { siteUid });
  expect(getRelease(workspace, release.id)).toMatchObject({
    verdict_is_final: 1,
    verdict_ready_date: '2026-12-11',
  });
  expect(await verdicts()).toBe(1);
});
