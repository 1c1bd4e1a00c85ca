/*
 * Calls briefing.weekly in a test world and checks the state, headline and counts that it gives
 * for sites with known daily clicks. The first test sets five unlike sites side by side. The
 * others cover a site whose searches stopped coming in, and sites whose two weeks look alike while
 * their longer history does not.
 */
import { expect, test } from 'vitest';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { SAVED_WATCHES_PREFIX } from '#engine/storage/workspace/saved-watches.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { plainDate } from '#shared/plain-date.ts';
import { saveHypothesis } from '#test/support/saved-hypothesis.ts';
import { type SearchedDay, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const LAST = '2026-12-04';
const isLater = (date: string) => date >= '2026-11-28';

test('every site is told over one week, whatever its own last day, in the order asked for', async () => {
  const world = await startWorld();
  const { call, service } = world;
  const { stores } = service.context;
  const site = (slug: string, last: string, day: (date: string) => SearchedDay) =>
    searchedSite(stores, slug, { last, count: 30, day });
  // Clicks fall from 63 to 21. The page / falls from 35 to 7 while /up rises from 7 to 14, which
  // gives the watches one loss and one gain.
  const lost = site('lost', LAST, (date) => ({
    clicks: isLater(date) ? 3 : 9,
    pages: { '/': isLater(date) ? 1 : 5, '/up': isLater(date) ? 2 : 1 },
  }));
  const gained = site('gained', LAST, (date) => ({ clicks: isLater(date) ? 9 : 3 }));
  // Its searches end two days before the common week does, so five days of 5 clicks are known: 25.
  const behind = site('behind', '2026-12-02', () => ({ clicks: 5 }));
  // Has a day beyond the common week, which must not move that week. Its position worsens from 4
  // to 12 while the clicks hold, and it is still told as steady.
  const ahead = site('ahead', '2026-12-05', (date) => ({ clicks: 5, position: isLater(date) ? 12 : 4 }));
  const unlinked = siteIn(stores.workspace);
  const { workspace } = stores;
  // Makes the saved watches unreadable, which has to show as unavailable and not fail the
  // briefing.
  workspace.setMeta(SAVED_WATCHES_PREFIX + ahead, 'damaged');
  // /gone has no searches in either week, so three watches are saved and two are compared.
  for (const value of ['/', '/up', '/gone'])
    await call('site.watchSave', { siteUid: lost, kind: 'page', value });
  // By 2026-12-04 the first release has reached a checkpoint and counts as ready. The second, a
  // day old, is waiting and sets the next date.
  for (const releaseDate of ['2026-11-20', '2026-12-03']) {
    await saveHypothesis(world, createRelease(workspace, { siteUid: lost, releaseDate, label: 'Menu' }));
  }
  // One look before the week and one within it, for two pages. The title changes on one page
  // alone, and though the hash changes on both, one page counts as changed.
  for (const [observedAt, title] of [
    ['2026-11-20', 'Old'],
    ['2026-12-01', 'New'],
  ] as const) {
    for (const pageUrl of ['https://rival.example/', 'https://rival.example/same']) {
      recordPageContentHash(workspace, {
        siteUid: lost,
        subject: 'competitor',
        pageUrl,
        observedAt: `${observedAt}T00:00:00Z`,
        httpStatus: 200,
        rawHtmlSha256: title,
        title: pageUrl.endsWith('same') ? 'Same' : title,
      });
    }
  }

  // Neither by name nor by state, so the answer has to keep the order asked for.
  const siteUids = [unlinked, behind, gained, lost, ahead];
  const { sites, total } = await call('briefing.weekly', { siteUids });
  expect(total).toBe(5);
  expect(
    sites.map((each) => [each.siteUid, each.state, each.current.endDate, each.current.searchDays]),
  ).toEqual([
    [unlinked, 'waiting', LAST, 0],
    [behind, 'waiting', LAST, 5],
    [gained, 'improved', LAST, 7],
    [lost, 'attention', LAST, 7],
    [ahead, 'steady', LAST, 7],
  ]);
  expect(sites[0]).toMatchObject({
    headline: 'Search Console is not linked',
    current: { clicks: null, sessions: null },
  });
  expect(sites[1]).toMatchObject({ searchThrough: '2026-12-02', current: { clicks: 25 } });
  expect(sites[3]).toMatchObject({
    headline: 'Google clicks fell',
    previous: { clicks: 63 },
    current: { clicks: 21 },
    watches: { total: 3, compared: 2, gained: 1, lost: 1 },
    experiments: { total: 2, checked: 2, ready: 1, waiting: 1, incomplete: 0, nextDate: '2026-12-13' },
    competitors: { checked: 2, compared: 2, changed: 1, limited: false },
  });
  // toMatchObject lets additional keys pass, so the absence of this one needs a check of its own.
  expect(sites[3]!.watches).not.toHaveProperty('unavailable');
  expect(sites[4]!.watches).toEqual({ total: 0, compared: 0, gained: 0, lost: 0, unavailable: true });
});

// The two other sites have searches through LAST, so the gap is this site's own. Both cases leave
// it without a day in the week from 2026-11-28.
test.each([13, 30])('a client whose Google access was lost %i days ago is told so', async (daysAgo) => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const days = { last: LAST, count: 60, day: () => ({ clicks: 5 }) };
  const others = ['fern', 'oak'].map((slug) => searchedSite(stores, slug, days));
  // The days are counted back from 2026-12-08, four days after LAST: 13 gives 2026-11-25 and 30
  // gives 2026-11-08.
  const last = addDays(LAST, 4 - daysAgo);
  const siteUid = searchedSite(stores, 'lost', { ...days, last });
  const { sites } = await call('briefing.weekly', { siteUids: [siteUid, ...others] });
  expect(sites.map(({ state }) => state)).toEqual(['waiting', 'steady', 'steady']);
  expect(sites[0]!.next).toBe(`Find out why no searches have come in since ${plainDate(last)}.`);
});

// The pair of dates is the span whose searches are emptied; the first case has none and keeps its
// days as stored.
test.each([
  ['lost its clicks months ago', [], { state: 'attention', headline: 'Google clicks are still low' }],
  [
    'vanished from Google months ago',
    ['2026-06-01', LAST],
    { state: 'attention', headline: 'Google clicks are still low' },
  ],
  [
    'is new to Google',
    ['2025-10-01', '2026-11-24'],
    { state: 'waiting', next: expect.stringContaining('since 25 Nov 2026') },
  ],
])('a site that %s is told so, though its weeks say little', async (_what, [first, last], told) => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  // From June on both weeks hold 14 clicks, so the loss shows only against the 140 a week of
  // before.
  const day = (date: string) => ({ clicks: date < '2026-06-01' ? 20 : 2 });
  // Counted back from LAST, 430 days begin on 2025-10-01, the day the third case starts emptying
  // from.
  const siteUid = searchedSite(stores, 'low', { last: LAST, count: 430, day });
  const none = { filterScope: UNFILTERED, rows: [] };
  // In the third case this leaves ten days with clicks, from 2026-11-25 on, which is the day its
  // next step names.
  for (const date of first && last ? datesBetween(first, last) : []) {
    const day = { siteUid, date, dataState: 'final', propertyAnchor: none, pageAnchor: none };
    // The days stay stored as final but without rows, unlike days that were never collected.
    replaceDayBundle(stores.gsc, { ...day, queries: none, pages: none, queryPages: none });
  }
  const { sites } = await call('briefing.weekly', { siteUids: [siteUid] });
  expect(sites[0]).toMatchObject(told);
});
