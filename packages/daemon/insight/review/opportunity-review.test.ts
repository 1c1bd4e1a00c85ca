/*
 * Drives site.opportunityReview through a test world: which page it picks, what state and
 * confidence it gives, and what it says to do next. Most tests store daily clicks per page that
 * step down on a chosen date, so that the sums of the latest week and of 28 days follow from a few
 * numbers. Work orders, releases and fetches are then added to see how they change the answer.
 * Where a test asks several times, the order counts, as each step builds on what was stored
 * before.
 */
import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { addDays } from '#shared/calendar-day.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite } from '#test/judgements/made-up-site.ts';
import { addSearchDays, type SearchedDay, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * The latest week is 28 November to this day, which is why the clicks below change on the 28th.
 */
const LAST = '2026-12-04';
/** Clicks a day in the latest week, after another number a day before it. */
const pages =
  (clicks: Record<string, [number, number]>) =>
  (date: string): SearchedDay => ({
    pages: Object.fromEntries(
      Object.entries(clicks).map(([path, [before, after]]) => [path, date >= '2026-11-28' ? after : before]),
    ),
  });

test('the largest loss is investigated, unless a freeze or a Work Order holds the page', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  // Fifty-six days are just two windows of 28. For /menu that is 28 × 9 = 252 clicks, then 21 × 9
  // + 7 × 2 = 203. In the week, /menu loses 49, the odd path 14 and /prices 7, which sets the
  // order in which they are picked.
  const siteUid = searchedSite(stores, 'north', {
    last: LAST,
    count: 56,
    day: pages({ '/menu': [9, 2], '//odd?a=1': [5, 3], '/prices': [4, 3], '/': [1, 6] }),
  });
  const review = (path?: string) => world.call('site.opportunityReview', { siteUid, ...(path && { path }) });
  const first = await review();
  expect(first).toMatchObject({
    state: 'investigate',
    confidence: 'limited',
    url: 'https://north.example/menu',
    path: '/menu',
    through: LAST,
    week: {
      preStart: '2026-11-21',
      preEnd: '2026-11-27',
      postStart: '2026-11-28',
      postEnd: LAST,
      preClicks: 63,
      postClicks: 14,
      clicksChange: -49,
    },
    longer: { preStart: '2026-10-10', preClicks: 252, postClicks: 203 },
    freezeUntil: null,
    workOrderId: null,
  });

  // The target has another scheme and host than the reviewed address, and has to hold the same
  // page nonetheless.
  const { id } = createWorkOrder(stores.workspace, {
    siteUid,
    kind: 'page_refresh',
    title: 'Menu',
    playbookSlug: 'page-refresh',
    briefMd: '',
    status: 'needs_input',
    targetUrls: ['http://www.north.example/menu'],
  });
  const second = await review();
  // With /menu held, the next largest loss is named. Its path starts with two slashes, which a URL
  // parser could take for a host, so the round trip through the watch list below is worth
  // checking.
  expect(second).toMatchObject({ state: 'investigate', path: '//odd?a=1' });
  // Whatever page the review names can be watched and reviewed again.
  const { pinnedPath } = await world.call('site.watchSave', {
    siteUid,
    kind: 'page',
    value: second.path!,
    pin: true,
  });
  expect(await review(pinnedPath!)).toEqual(second);
  expect(await review('/menu')).toMatchObject({ state: 'blocked', workOrderId: id });

  // Without prefixes this release covers every page, so no free one is left to pick.
  createRelease(stores.workspace, {
    siteUid,
    releaseDate: LAST,
    label: 'All new',
    freezeActive: true,
    postCrawlReadDate: '2026-12-21',
  });
  // The answer falls back to the largest loss. Its work order needs input from the owner, and that
  // outranks the freeze: blocked, not frozen.
  expect(await review()).toMatchObject({ state: 'blocked', path: '/menu', freezeUntil: '2026-12-21' });
  expect(await review('/prices')).toMatchObject({ state: 'frozen', workOrderId: null });
  // These go on without the owner: the next agent can take the one, and the other waits for the freeze to end.
  for (const status of ['abandoned', 'held_freeze'] as const) {
    updateWorkOrderStatus(stores.workspace, id, { status });
    expect(await review('/menu')).toMatchObject({ state: 'in_progress', workOrderId: id });
  }
  // A path without any searches is still answered, with its escapes and its hash as they were
  // given and no week to compare.
  expect(await review('/Gone%2f#x')).toMatchObject({ state: 'frozen', path: '/Gone%2f#x', week: null });
});

test('the page that lost most comes first, also when it lost little of what it has', async () => {
  const world = await startWorld();
  // The front page loses 7 × 20 = 140 clicks, a fifth of its own. The menu loses 49, more than
  // three quarters, yet comes second: clicks decide, not shares.
  const day = pages({ '/': [100, 80], '/menu': [9, 2] });
  const siteUid = searchedSite(world.service.context.stores, 'north', { last: LAST, count: 56, day });
  expect(await world.call('site.opportunityReview', { siteUid })).toMatchObject({
    path: '/',
    week: { clicksChange: -140 },
  });
});

test.each<[string, (date: string) => SearchedDay, string]>([
  [
    'dropped out of Google',
    (date) => ({ pages: date < '2026-11-28' ? { '/locks': 2 } : {} }),
    'hardly shows',
  ],
  [
    'fell for its main search',
    (date) => {
      // This drop is three weeks older than the latest week, in which /locks has 14 clicks a day
      // on both sides. Only the 28 days show it: 560 clicks, then 392.
      const [clicks, position] = date < '2026-11-07' ? [8, 1.2] : [2, 5.1];
      const pair = { query: 'locksmith', path: '/locks', clicks, impressions: 40, position };
      return { pages: { '/locks': 12 + clicks }, pairs: [pair] };
    },
    'rank above this one for “locksmith”',
  ],
])(
  'a page that %s comes before one that lost more by chance, and is investigated for that',
  async (_what, day, told) => {
    const world = await startWorld();
    const siteUid = searchedSite(world.service.context.stores, 'north', {
      ...{ last: LAST, count: 56 },
      day: (date) => {
        const { pages, ...rows } = day(date);
        // The front page loses 49 of 280 clicks in the week, 17.5 percent. By the thresholds alone
        // that is one to investigate, but over 28 days it is only 49 of 1120, so /locks has to
        // come first although its state is just watch.
        return { ...rows, pages: { ...pages, '/': date < '2026-11-28' ? 40 : 33 } };
      },
    });
    const { url, state, confidence } = await world.call('site.opportunityReview', { siteUid });
    expect([url, state, confidence]).toEqual(['https://north.example/locks', 'watch', 'moderate']);
    const { pages } = await world.call('site.investigation', { siteUid });
    const nextOf = (path: string) => pages.find(({ key }) => key.endsWith(path))!.next;
    expect(nextOf('/locks')).toContain(told);
    expect(nextOf('.example/')).toContain('Change nothing because of it');
  },
);

test('nobody is told to wait for another week where a page lost half its clicks some weeks ago', async () => {
  const world = await startWorld();
  const next = async (slug: string, clicksNow: number) => {
    // Both weeks lie after the step on 10 November, so neither site has a weekly loss. Over 28
    // days, 252 clicks become 27 + 25 × 4 = 127 with 4 a day, about half, but 27 + 25 × 7 = 202
    // with 7 a day.
    const day = (date: string) => ({ pages: { '/': 9, '/menu': date >= '2026-11-10' ? clicksNow : 9 } });
    const siteUid = searchedSite(world.service.context.stores, slug, { last: LAST, count: 56, day });
    return (await world.call('site.opportunityReview', { siteUid, path: '/menu' })).next;
  };
  // Half the clicks gone calls for a look at the searches now. A fifth gone can wait.
  expect(await next('north', 4)).toContain('which searches lost the clicks');
  expect(await next('south', 7)).toMatch(/^Look again/);
});

test('of a page that is gone it says what the investigation does', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'north', { last: LAST, count: 56, day: pages({ '/menu': [9, 2] }) });
  const url = 'https://north.example/menu';
  const fetchedAt = `${LAST}T00:00:00Z`;
  addSiteFetch(stores.workspace, { siteUid, target: 'url', url, finalUrl: url, fetchedAt, httpStatus: 404 });
  const { next } = await world.call('site.opportunityReview', { siteUid });
  expect(next).toMatch(/HTTP 404: bring it back/);
  const { pages: investigated } = await world.call('site.investigation', { siteUid, days: 7 });
  // Review and investigation must give the same advice for the page, word for word.
  expect(investigated.map((page) => page.next)).toEqual([next]);
  // The release that is measured may have taken it away.
  createRelease(stores.workspace, { siteUid, releaseDate: LAST, label: 'All new', freezeActive: true });
  // The freeze changes the state but not the advice, which still says that the page is gone.
  expect(await world.call('site.opportunityReview', { siteUid })).toMatchObject({ state: 'frozen', next });
});

test('without two whole and recent weeks nothing is judged', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const site = (slug: string, last: string, day: (date: string) => SearchedDay | null, count = 56) =>
    searchedSite(stores, slug, { last, count, day });
  const lost = pages({ '/': [9, 2] });
  // Each key is the state expected of its site, and the loop below compares the two.
  const sites = {
    unlinked: siteIn(stores.workspace),
    incomplete: site('gap', LAST, (date) => (date === '2026-12-01' ? null : lost(date))),
    stale: site('old', '2026-11-20', lost),
    clear: site('well', LAST, pages({ '/': [5, 5] })),
    // Two weeks are enough for the first rule.
    investigate: site('new', LAST, lost, 14),
    watch: site('gone', LAST, (date) => ({
      pages: date < '2026-11-28' ? { '/a': 3, '/b': 1 } : { '/b': 1 },
    })),
  };
  const review = (siteUid: string, path?: string) =>
    world.call('site.opportunityReview', { siteUid, ...(path && { path }) });
  for (const [state, siteUid] of Object.entries(sites)) {
    const found = await review(siteUid);
    expect(found).toMatchObject({ siteUid, state });
    for (const words of [found.headline, found.reason, found.next, found.verify]) expect(words).toMatch(/\w/);
  }
  expect((await review(sites.unlinked)).next).toMatch(/^Sign in to Google first/);
  // Fourteen days fill both weeks but not two windows of 28 days, so the longer one is null and
  // the week alone decides.
  expect((await review(sites.investigate)).longer).toBeNull();
  // A page that Google no longer names has no clicks to compare, which isn't the same as none.
  const gone = site('gone', LAST, (date) => ({
    pages: { '/b': 1, ...(date < '2026-11-28' && { '/a': 3 }) },
  }));
  // The page is missing from the latest week's rows, so its week is null. The 28 days still hold
  // 21 × 3 = 63 clicks, down from 84, and that loss of a quarter makes it watch.
  expect(await review(gone)).toMatchObject({
    state: 'watch',
    path: '/a',
    week: null,
    longer: { postClicks: 63 },
  });
});

test('a loss is told apart from what Christmas brings, also while Google has yet to name the latest pages', async () => {
  const { service, call } = await startWorld();
  const review = (
    slug: string,
    last: string,
    daysWithoutPages: number,
    changes: MadeUpSite['changes'] = [],
  ) => {
    const site: MadeUpSite = { slug, kind: 'trade', clicks: 40, pages: { '/': 0.6, '/menu': 0.4 }, changes };
    // Sixty-three days, enough for both windows of 28 even when the last days have no pages yet.
    const days = { first: addDays(last, -62), last, daysWithoutPages };
    return call('site.opportunityReview', { siteUid: collectedSite(service.context.stores, site, days) });
  };
  // The last two days don't name pages, so the windows end on 2 December instead of the 4th.
  expect(
    await review('late', LAST, 2, [{ from: '2026-11-05', pages: ['/menu'], times: 1, eachWeek: 0.5 }]),
  ).toMatchObject({
    state: 'investigate',
    confidence: 'strong',
    headline: '/menu is losing Google clicks',
    through: '2026-12-02',
    week: { postEnd: '2026-12-02' },
  });
  // No change was made to this site, so the fall around Christmas may be seen but gets limited
  // confidence and a milder headline.
  expect(await review('festive', '2026-12-29', 0)).toMatchObject({
    state: 'investigate',
    confidence: 'limited',
    headline: expect.stringContaining('had fewer Google clicks in the latest week'),
  });
  // The holidays before a loss don't excuse it.
  expect(
    await review('after', '2027-02-12', 0, [
      { from: '2027-01-15', pages: ['/menu'], times: 1, eachWeek: 0.5 },
    ]),
  ).toMatchObject({ headline: '/menu is losing Google clicks' });
});

test('of two sites on one property, each is reviewed for its own pages', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const days = { last: LAST, count: 56, day: pages({ '/': [9, 2] }) };
  const main = searchedSite(stores, 'north', days);
  const part = siteIn(stores.workspace, { slug: 'shop.north', gsc_property: 'sc-domain:north.example' });
  activateSource(stores.gsc, part, 'sc-domain:north.example');
  // The second site's rows are for pages of the first one's address. They show the same loss, but
  // none of these pages is its own, so it stays clear.
  addSearchDays(stores, part, 'https://north.example', days);
  const stateOf = async (siteUid: string) => (await world.call('site.opportunityReview', { siteUid })).state;
  expect([await stateOf(main), await stateOf(part)]).toEqual(['investigate', 'clear']);
});
