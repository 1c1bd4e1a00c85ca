import { expect, test } from 'vitest';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { addSite, SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { collectFigures } from '../collect-figures.ts';
import { loadHistories } from './load-histories.ts';
import { resumeHistories } from './resume-histories.ts';

/** A signed-in owner, whose sites have had searches for longer than Google keeps them. */
async function worldWith(...slugs: string[]) {
  const world = await startWorld({ dueTasks: [collectFigures, resumeHistories, loadHistories] });
  await signInToGoogle(world);
  const siteUids: string[] = [];
  for (const slug of slugs) {
    addProperty(world, slug);
    const siteUid = await addSite(world, slug);
    await world.call('sites.update', { siteUid, gscProperty: `sc-domain:${slug}.example` });
    siteUids.push(siteUid);
  }
  const { gsc } = world.service.context.stores;
  const isWhole = (siteUid: string) => Boolean(getCurrentSource(gsc, siteUid)?.backfill_completed_at);
  return { world, siteUids, isWhole };
}

function addProperty({ google }: World, slug: string): void {
  const search = { query: 'fern', page: `https://${slug}.example/`, clicks: 2, impressions: 10, position: 3 };
  const searches = everyDay('2025-07-01', '2026-12-07', [search]);
  google.searchConsole.properties.push({ siteUrl: `sc-domain:${slug}.example`, searches });
}

/** One pass, and all that it has started. */
async function pass({ call, clock, service }: World): Promise<void> {
  await clock.sleep(5 * MINUTE_MS);
  await call('runs.runDue');
  const isIdle = async () => {
    // More is asked of Google than it answers within a minute.
    await clock.advance(MINUTE_MS / 4);
    return service.context.jobs.active().length === 0;
  };
  await expect.poll(isIdle, SOON).toBe(true);
}

async function loads({ call }: World) {
  const { jobs } = await call('jobs.list', { kind: 'gsc_backfill' });
  return jobs.map(({ siteUid, actor, state }) => [siteUid, actor, state]).toReversed();
}

test('all that Google keeps is loaded once a site has its first days, one site after the other', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern', 'moss');
  const [fern, moss] = siteUids as [string, string];
  await world.call('runs.runDue');
  const pressed = await world.call('runs.gscBackfill', { siteUid: fern, async: true });
  expect(pressed).toMatchObject({ deduplicated: true, job: { actor: 'scheduler' } });
  await world.call('runs.runDue');
  expect(await loads(world)).toHaveLength(1);

  for (let passes = 0; passes < 3; passes += 1) await pass(world);
  expect(siteUids.map(isWhole)).toEqual([true, true]);
  expect(await loads(world)).toEqual([
    [fern, 'scheduler', 'succeeded'],
    [moss, 'scheduler', 'succeeded'],
  ]);
});

test('whoever asks for something else of the site has that done first', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern');
  const [siteUid] = siteUids as [string];
  await world.call('runs.runDue');
  // Without the clock moving on, Google isn't asked for all of it.
  await world.call('runs.snapshot', { siteUid });
  expect(await loads(world)).toEqual([[siteUid, 'scheduler', 'interrupted']]);
  expect(JSON.stringify(await world.call('inbox.list', {}))).not.toContain('waiting to try again');
  await pass(world);
  expect(isWhole(siteUid)).toBe(true);
});

test('a load that was cancelled is left to the owner, until the site has another property', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern');
  const [siteUid] = siteUids as [string];
  const { call, clock } = world;
  // This isn't all that Google keeps.
  await call('runs.gscBackfill', { siteUid, months: 1 });
  await clock.sleep(MINUTE_MS);
  await call('runs.runDue');
  const { jobs } = await call('jobs.list', { kind: 'gsc_backfill', state: ['queued', 'running'] });
  await call('jobs.cancel', { jobId: jobs[0]!.id });
  await pass(world);
  await pass(world);
  expect((await loads(world)).map(([, ...job]) => job)).toEqual([
    ['owner', 'succeeded'],
    ['scheduler', 'cancelled'],
  ]);

  addProperty(world, 'moss');
  await call('sites.update', { siteUid, gscProperty: 'sc-domain:moss.example' });
  await pass(world);
  expect(isWhole(siteUid)).toBe(true);
  await clock.sleep(MINUTE_MS);
  await call('sites.update', { siteUid, gscProperty: 'sc-domain:fern.example' });
  await pass(world);
  expect(isWhole(siteUid)).toBe(true);
});

test('none is begun while another waits for a sign-in, and all go on after it', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern', 'moss');
  await world.call('runs.runDue');
  world.google.accounts.withdrawAll();
  for (let passes = 0; passes < 3; passes += 1) await pass(world);
  expect(await loads(world)).toEqual([[siteUids[0], 'scheduler', 'failed']]);

  await signInToGoogle(world);
  for (let passes = 0; passes < 3; passes += 1) await pass(world);
  expect(siteUids.map(isWhole)).toEqual([true, true]);
});

test('a property of which Google shows nothing yet, or that can no longer be read, holds up no other', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern', 'moss', 'young');
  const [, moss, young] = siteUids as [string, string, string];
  const { properties } = world.google.searchConsole;
  properties[2]!.addedAt = new Date();
  await world.call('runs.gscBackfill', { siteUid: young });
  await world.call('runs.runDue');
  properties[1]!.permissionLevel = 'siteUnverifiedUser';
  await world.clock.sleep(24 * HOUR_MS);
  await pass(world);
  await pass(world);
  expect(siteUids.map(isWhole)).toEqual([true, false, false]);
  // It would only fail, and stand in the Inbox for it.
  expect((await loads(world)).map(([siteUid]) => siteUid)).not.toContain(moss);

  properties[1]!.permissionLevel = 'siteFullUser';
  for (let hours = 0; hours < 36; hours += 3) {
    await world.clock.sleep(3 * HOUR_MS);
    await pass(world);
  }
  expect([moss, young].map(isWhole)).toEqual([true, true]);
});

test('what Google has refused for a day holds up no other, and is still loaded once it answers', async () => {
  const { world, siteUids, isWhole } = await worldWith('fern', 'moss', 'reed');
  const [fern] = world.google.searchConsole.properties;
  await world.call('runs.runDue');
  fern!.refuses = refusals.unavailable;
  for (let passes = 0; passes < 3; passes += 1) await pass(world);
  expect(await loads(world)).toEqual([[siteUids[0], 'scheduler', 'interrupted']]);

  await world.clock.sleep(DAY_MS);
  for (let passes = 0; passes < 3; passes += 1) await pass(world);
  expect(siteUids.map(isWhole)).toEqual([false, true, true]);

  delete fern!.refuses;
  await world.clock.sleep(15 * MINUTE_MS);
  await pass(world);
  expect(siteUids.map(isWhole)).toEqual([true, true, true]);
});
