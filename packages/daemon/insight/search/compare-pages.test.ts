/*
 * Feeds daily search figures of one site into a test world and checks that its reports see a page
 * as one, although Google counts it under several addresses. The figures move between plain and
 * secure addresses, or to ones with another slash or other marks, while the page itself stays
 * steady, gains or loses. Most of the expected numbers are a daily figure times 7 or 28 days. The
 * reports are asked through the same calls throughout, so the tests cover the reading, joining and
 * ranking of pages together.
 */
import { expect, test } from 'vitest';
import { sum } from '#shared/sum.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * The 56 days that end here make two adjoining periods of 28 days.
 */
const LAST = '2026-12-04';

test('a page is one, whichever of its addresses Google counts it under', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 0, day: () => null });
  addSearchDays(stores, siteUid, '', {
    last: LAST,
    count: 56,
    day: (date) => {
      // The secure one comes up now and then at first, and mostly in the latest weeks.
      const isSecure = Number(date.slice(-2)) % 7 < (date < '2026-11-20' ? 1 : 5);
      // At first only a remainder of 0 is secure, so the 7th, 14th, 21st and 28th of a month.
      // Later the remainders 0 to 4 are, which is 5 days in 7. The page has 5 clicks on each day
      // under one address or the other, so a report that kept them apart would see a loss.
      const path = `${isSecure ? 'https://www.' : 'http://'}north.example/menu`;
      const search = { query: 'lunch', path, clicks: 5, impressions: 60, position: 8 };
      return { clicks: 5, pages: { [path]: 5 }, queries: { lunch: 5 }, pairs: [search] };
    },
  });
  // Seven days of 5 clicks and 60 impressions, whichever address had them.
  const week = { clicks: 35, impressions: 7 * 60 };
  expect(await call('site.opportunityReview', { siteUid })).toMatchObject({ state: 'clear', url: null });
  // The longer periods have 28 days each, and 28 times 5 is 140.
  expect(await call('site.opportunityReview', { siteUid, path: '/menu' })).toMatchObject({
    state: 'clear',
    week: { preClicks: 35, postClicks: 35 },
    longer: { preClicks: 140, postClicks: 140 },
  });
  expect((await call('site.investigation', { siteUid })).pages).toEqual([]);
  await call('site.watchSave', { siteUid, kind: 'page', value: '/menu' });
  const { items } = await call('site.watches', { siteUid, includeEvidence: true });
  expect(items).toMatchObject([{ previous: { metrics: week }, current: { metrics: week } }]);
  // Nobody has to choose between the two.
  expect((await call('site.opportunities', { siteUid })).cannibalisation).toEqual([]);
});

test('the page that lost clicks is found among many that only moved to another address', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 0, day: () => null });
  addSearchDays(stores, siteUid, '', {
    last: LAST,
    count: 56,
    day: (date) => {
      const isLate = date > '2026-11-27';
      // Both addresses of a page make 10 clicks a day, before and after. The plain one alone loses
      // 8 a day, more than the 7 that the prices page loses. Ranked by address, these 60 would
      // fill the first 50 places that are read and hide the real loss.
      const moved = Array.from({ length: 60 }, (_, number) => [
        [`http://north.example/${number}`, isLate ? 1 : 9],
        [`https://north.example/${number}`, isLate ? 9 : 1],
      ]).flat();
      const pages = { ...Object.fromEntries(moved), 'https://north.example/prices': isLate ? 2 : 9 };
      return { clicks: 600 + pages['https://north.example/prices'], pages };
    },
  });
  const url = 'https://north.example/prices';
  // An exact list, so none of the 60 moved pages may appear beside the one that lost.
  expect((await call('site.investigation', { siteUid })).pages.map(({ key }) => key)).toEqual([url]);
  expect(await call('site.opportunityReview', { siteUid })).toMatchObject({ url });
});

test('a site that moved to secure addresses is told what its pages gained and lost, and not that they moved', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 0, day: () => null });
  addSearchDays(stores, siteUid, '', {
    last: LAST,
    count: 56,
    day: (date) => {
      // The clicks change where the second 28 days begin, but the addresses change a week later.
      // The later period therefore holds 7 days of the old origin and 21 of the new.
      const isLate = date > '2026-11-06';
      // Gives 60 pages, named 0 to 59, with 20 clicks each. They move like the others but neither
      // gain nor lose, so they may not be told.
      const steady = Object.fromEntries(Array(60).fill(20).entries());
      const pages = { ...steady, menu: isLate ? 4 : 9, roses: isLate ? 7 : 5 };
      const origin = date < '2026-11-14' ? 'http://north.example' : 'https://www.north.example';
      const found = Object.entries(pages).map(([path, own]) => [`${origin}/${path}`, own]);
      const search = { path: `${origin}/menu`, impressions: 40, position: 8 };
      // The second query has impressions but no clicks, so it can be a quick win but not a loss.
      const pairs = [
        { query: 'lunch', clicks: pages.menu, ...search },
        { query: 'dinner', clicks: 0, ...search },
      ];
      return { clicks: 1214, pages: Object.fromEntries(found), pairs };
    },
  });
  const pages = { gains: ['roses'], losses: ['menu'] };
  // The three reports compare different periods and still have to name the same two pages.
  for (const { pages: told } of [
    await call('site.history', { siteUid }),
    // The move lies between these periods, so they have no address in common.
    await call('site.history', { siteUid, days: 7, compareEndDate: '2026-11-06' }),
    await call('site.searchChanges', { siteUid }),
  ]) {
    // Strips the new origin only. A page told under its old address would keep its full key and
    // fail the comparison.
    const names = (list: typeof told.gains) =>
      list.map(({ key }) => key.replace('https://www.north.example/', ''));
    expect({ gains: names(told.gains), losses: names(told.losses) }).toEqual(pages);
  }
  const [menu] = (await call('site.investigation', { siteUid })).pages;
  // The page falls from 9 to 4 clicks a day, and 28 times 5 is 140. The other query lost nothing
  // and is left out.
  expect(menu!.queries).toMatchObject([{ key: 'lunch', clicksChange: -140 }]);
  const { quickWins, topActions } = await call('site.opportunities', { siteUid });
  // All 28 days count, those under the old origin too. Both queries are wins on the same page,
  // which makes a single top action.
  const win = { page: 'https://www.north.example/menu', impressions: 28 * 40 };
  expect(quickWins).toMatchObject([win, win]);
  expect(topActions).toHaveLength(1);
});

const ORIGIN = 'https://north.example';

// Each case gives the clicks of a day by path, then the paths that lost, in the expected order. In
// the shop, an address lives for one day, so no address is found in both periods: item 70 falls
// from 4 clicks a day to 1 and is recognised only once its marks are removed.
test.each<[string, (isLate: boolean, date: string) => Record<string, number>, string[]]>([
  ['got a last slash', (isLate) => ({ [isLate ? '/drains/' : '/drains']: 9 }), []],
  [
    'is the Business Profile’s link, which got other marks',
    (isLate) => ({ [isLate ? '/?utm_source=google&utm_campaign=gbp' : '/?utm_source=gmb']: 9 }),
    [],
  ],
  [
    'is told apart by a parameter, and dropped out',
    (isLate) => ({ ...(!isLate && { '/?product=5&utm_source=x': 9 }), '/?product=6': 9 }),
    ['/?product=5'],
  ],
  [
    'lost clicks in a shop, where Google marks each anew',
    (isLate, date) =>
      Object.fromEntries(
        Array.from({ length: 80 }, (_, item) =>
          Array.from({ length: item === 70 && isLate ? 1 : 4 }, (_, click) => [
            `/items/${item}?srsltid=${date}-${click}`,
            1,
          ]),
        ).flat(),
      ),
    ['/items/70'],
  ],
  [
    'lost as much as one that Google showed later',
    (isLate) => ({ '/water': isLate ? 5 : 9, '/drains': isLate ? 5 : 9 }),
    ['/water', '/drains'],
  ],
])('a page that %s', async (_what, pagesOn, losing) => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', {
    ...{ last: LAST, count: 56 },
    day: (date) => {
      // The change comes 14 days before the end, halfway through the later 28 days. A page that
      // dropped out is thus still named in both periods, with 14 times 9 clicks against 28 times
      // 9, and can be compared. The gas page stays steady beside it.
      const pages = { '/gas': 20, ...pagesOn(date > '2026-11-20', date) };
      return { clicks: sum(Object.values(pages)), pages };
    },
  });
  const { pages, next } = await call('site.investigation', { siteUid });
  // The order counts as well: of two equal losses, the water page has to come first.
  expect(pages.map(({ key }) => key)).toEqual(losing.map((path) => ORIGIN + path));
  if (losing.length === 0) expect(next).toContain('No clicks were lost');
  // The review picks the first of the losing pages, and none where nothing was lost.
  expect(await call('site.opportunityReview', { siteUid })).toMatchObject({
    url: losing[0] ? ORIGIN + losing[0] : null,
  });
});
