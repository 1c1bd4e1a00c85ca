/*
 * Tests the watches through the service's own calls, in a world with a clock that the tests move.
 * The first test follows saving, pinning, refusing and removing, also across a restart. The second
 * sets up two weeks of search data with one truncated day and checks what each watch shows, then
 * the states of sites with old data or none.
 */
import { expect, test } from 'vitest';
import { DAY_MS } from '#shared/durations.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * The last day with data. The two weeks are then 21 to 27 November and 28 November to 4 December.
 */
const LAST = '2026-12-04';

test('each watch is kept once and one page is pinned, until it goes', async () => {
  const world = await startWorld();
  const siteUid = siteIn(world.service.context.stores.workspace, { slug: 'north' });
  const save = (kind: 'page' | 'query', value: string, more = {}) =>
    world.call('site.watchSave', { siteUid, kind, value, ...more });
  await save('page', '/services/');
  await save('query', 'Plumber');
  // A minute later, a watch saved anew would have another `addedAt`. The check below still expects
  // the first time.
  await world.clock.advance(60_000);
  // The same page as `/services/`, typed as a full address with spaces and a fragment. It has to
  // pin the watch that is there, not add one.
  await save('page', ' https://www.north.example/services/#prices ', { pin: true });
  // Saved without `pin`, so the pin stays on `/services/`. The double slash and the query string
  // are kept, and the space is encoded.
  const { items, pinnedPath, state } = await save('page', '//odd path?a=1');
  expect(items.map(({ kind, value }) => `${kind} ${value}`)).toEqual([
    'page /services/',
    'query Plumber',
    'page //odd%20path?a=1',
  ]);
  expect([pinnedPath, state, items[0]!.addedAt]).toEqual(['/services/', 'saved', '2026-12-07T22:00:00Z']);

  // Each refusal has to read as a sentence: a capital first and a full stop last.
  const refused = { code: 'invalid_input', message: expect.stringMatching(/^[A-Z].*\.$/) };
  await expect(save('page', 'https://south.example/services/')).rejects.toMatchObject(refused);
  await expect(save('query', ' ')).rejects.toMatchObject(refused);
  await expect(save('query', 'Plumber', { pin: true })).rejects.toMatchObject(refused);
  // Three watches are there already, so 17 more bring the site to its limit of 20.
  for (let number = items.length; number < 20; number += 1) await save('query', `search ${number}`);
  await expect(save('query', 'one more')).rejects.toMatchObject(refused);
  // The site is full, but this page is watched already, so pinning it adds nothing and is let
  // through.
  expect((await save('page', '//odd%20path?a=1', { pin: true })).pinnedPath).toBe('//odd%20path?a=1');

  // What follows has to come from storage, not from memory.
  await world.restart();
  const remove = (value: string) => world.call('site.watchRemove', { siteUid, kind: 'page', value });
  // Another page is pinned by now, so removing this one leaves the pin alone.
  expect(await remove('/services/')).toMatchObject({ pinnedPath: '//odd%20path?a=1' });
  expect(await remove('//odd%20path?a=1')).toMatchObject({ pinnedPath: null });
  // Of the 20 watches two were removed.
  expect((await world.call('site.watches', { siteUid })).items).toHaveLength(18);
});

test('a watch has figures only for whole weeks, and a row that is missing is not 0', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'north', {
    last: LAST,
    count: 14,
    // The truncated day lies in the earlier week, so only that week loses its figures. In the
    // later one `/` gets 2 clicks on each of 7 days, which makes 14. `/new` has a row on the last
    // day alone, with 0 clicks: that is a figure, while `/gone` has no row and is unreported.
    day: (date) => ({
      truncated: date === '2026-11-22',
      pages: { '/': 2, ...(date === LAST && { '/new': 0 }) },
      queries: { plumber: 1 },
    }),
  });
  // This site is linked to a property but has no days yet, while the next has no property at all.
  // They tell `waiting` from `unlinked` at the end.
  const waiting = searchedSite(stores, 'south', { last: LAST, count: 0, day: () => null });
  const unlinked = siteIn(stores.workspace);
  for (const [kind, value] of [
    ['page', '/'],
    ['page', '/new'],
    ['page', '/gone'],
    ['query', 'plumber'],
  ] as const) {
    await world.call('site.watchSave', { siteUid, kind, value });
  }
  const read = () => world.call('site.watches', { siteUid, includeEvidence: true });
  const cut = { status: 'truncated', metrics: null };
  expect(await read()).toMatchObject({
    state: 'current',
    previousStart: '2026-11-21',
    previousEnd: '2026-11-27',
    currentStart: '2026-11-28',
    through: LAST,
    items: [
      { value: '/', previous: cut, current: { status: 'complete', metrics: { clicks: 14, position: 4 } } },
      { value: '/new', current: { status: 'complete', metrics: { clicks: 0, impressions: 10 } } },
      { value: '/gone', previous: cut, current: { status: 'unreported', metrics: null } },
      { value: 'plumber', previous: cut, current: { metrics: { clicks: 7, impressions: 140 } } },
    ],
  });
  // No data came in meanwhile, so the same two weeks are now called older.
  await world.clock.sleep(9 * DAY_MS);
  expect((await read()).state).toBe('older');
  const stateOf = async (site: string) =>
    (await world.call('site.watches', { siteUid: site, includeEvidence: true })).state;
  expect([await stateOf(waiting), await stateOf(unlinked)]).toEqual(['waiting', 'unlinked']);
});
