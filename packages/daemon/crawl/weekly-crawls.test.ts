import { expect, test } from 'vitest';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { CRAWL_RUN } from './crawl-site.ts';
import { weeklyCrawls } from './weekly-crawls.ts';

const NOW = '2026-12-08T16:00:00Z'; // 3 am in Sydney

test.each<
  [
    string,
    last: { at: string; status: 'ok' | 'failed'; isThorough?: boolean } | null,
    now: string,
    due: boolean,
  ]
>([
  ['a new site waits for the night', null, '2026-12-08T00:00:00Z', false],
  ['and is then read', null, NOW, true],
  ['a week has gone by', { at: '2026-12-01T17:00:00Z', status: 'ok' }, NOW, true],
  [
    'but by day there is time until the night',
    { at: '2026-12-01T17:00:00Z', status: 'ok' },
    '2026-12-09T01:00:00Z',
    false,
  ],
  [
    'unless the computer is never on then',
    { at: '2026-11-30T01:00:00Z', status: 'ok' },
    '2026-12-08T23:00:00Z',
    true,
  ],
  ['not a week yet', { at: '2026-12-04T17:00:00Z', status: 'ok' }, NOW, false],
  [
    'a look at a few pages is none',
    { at: '2026-12-07T17:00:00Z', status: 'ok', isThorough: false },
    NOW,
    true,
  ],
  ['a failure is made up for the next night', { at: '2026-12-07T16:00:00Z', status: 'failed' }, NOW, true],
  ['and not the same one', { at: '2026-12-08T15:00:00Z', status: 'failed' }, NOW, false],
])('%s', async (_what, last, now, due) => {
  const world = await startWorld({ dueTasks: [] });
  const { context } = world.service;
  const siteUid = siteIn(context.stores.workspace, { time_zone: 'Australia/Sydney' });
  if (last) {
    const { at, status, isThorough } = last;
    const run = startCollectionRun(context.stores.workspace, { siteUid, runKind: CRAWL_RUN, startedAt: at });
    finishCollectionRun(context.stores.workspace, run.id, { status, summary: { isThorough } });
  }
  world.clock.set(now);
  expect(weeklyCrawls.isDue(null, context)).toBe(due);
});

test('saving a new site puts off its first crawl by nothing, also where the computer is never on at night', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, { time_zone: 'Australia/Sydney' });
  const due = [];
  for (const day of [8, 9]) {
    clock.set(`2026-12-0${day}T22:00:00Z`);
    await call('sites.update', { siteUid, name: `The name of day ${day}` });
    due.push(weeklyCrawls.isDue(null, service.context));
  }
  expect(due).toEqual([false, true]);
});

test("what a crawl found at a site's earlier address is no longer told, and the new one is read the next night", async () => {
  const { call, clock, internet, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, {
    url: 'https://old.example',
    time_zone: 'Australia/Sydney',
  });
  internet.host('old.example', () => Response.redirect('https://new.example/', 301));
  internet.host('new.example', () => new Response('Hello'));
  await call('crawl.run', { siteUid, async: false });
  const told = async () => JSON.stringify([await call('inbox.list', {}), await call('sites.health', {})]);
  const advice = "Check the address in the site's settings.";
  expect(await told()).toContain(advice);
  clock.set('2026-12-12T00:00:00Z');
  await call('sites.update', { siteUid, domain: 'new.example', url: 'https://new.example' });
  expect(await told()).not.toContain(advice);
  expect(weeklyCrawls.isDue(null, service.context)).toBe(false);
  clock.set('2026-12-12T16:00:00Z');
  expect(weeklyCrawls.isDue(null, service.context)).toBe(true);
});

test('of several sites, the one that has waited longest is read first', async () => {
  const world = await startWorld({ dueTasks: [weeklyCrawls] });
  const { stores } = world.service.context;
  for (const [slug, day] of Object.entries({ bakery: '27', cafe: '20', deli: '26' })) {
    const startedAt = `2026-11-${day}T17:00:00Z`;
    const siteUid = siteIn(stores.workspace, { slug });
    const run = startCollectionRun(stores.workspace, { siteUid, runKind: CRAWL_RUN, startedAt });
    finishCollectionRun(stores.workspace, run.id, { status: 'ok' });
  }
  await world.call('runs.runDue');
  const { jobs } = await world.call('jobs.list', { kind: 'crawl' });
  expect(jobs.at(-1)).toMatchObject({ siteSlug: 'cafe' });
});
