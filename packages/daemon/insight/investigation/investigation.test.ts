import { expect, test } from 'vitest';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import type { MadeUpSite } from '#test/judgements/made-up-site.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { addSearchDays, type SearchedDay, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { investigation } from './investigation.ts';

const LAST = '2026-12-04';
const WEEK = '2026-11-28';

/** Clicks a day before the latest week, and in it. */
const PAGES: Record<string, [number, number]> = {
  '/menu': [9, 2],
  '/prices': [4, 3],
  '/drains': [6, 4],
  '/': [1, 6],
  '/gone': [5, 5],
};

function day(date: string): SearchedDay {
  const latest = date >= WEEK ? 1 : 0;
  const clicks = Object.entries(PAGES).map(([path, each]) => [path, each[latest]] as const);
  const pair = (query: string, path: string, own: number, position: number) => ({
    query,
    path,
    clicks: own,
    impressions: 100,
    position,
  });
  return {
    clicks: latest ? 20 : 25,
    pages: Object.fromEntries(clicks),
    queries: { 'lunch menu': latest ? 2 : 9, parking: latest ? 4 : 1 },
    pairs: [
      pair('lunch menu', '/menu', latest ? 2 : 8, latest ? 7 : 3),
      pair('lunch menu', '/menu?utm_source=card', 0, 5),
      pair('lunch menu', '/drains', latest ? 1 : 0, 14),
    ],
  };
}

test('a decline is followed to its pages and searches, and to the days before the latest release', async () => {
  const { call, service } = await startWorld();
  const { workspace } = service.context.stores;
  const siteUid = searchedSite(service.context.stores, 'north', { last: LAST, count: 56, day });
  const release = (releaseDate: string, affectedPrefixes: string[]) =>
    createRelease(workspace, {
      siteUid,
      releaseDate,
      label: 'Menu',
      affectedPrefixes,
      freezeActive: affectedPrefixes.length > 0,
      postCrawlReadDate: '2099-01-31',
    });
  release('2026-11-22', []);
  const latest = release('2026-12-01', ['/drains/']);
  release('soon', []);
  // Nobody has said yet when this one went live.
  createRelease(workspace, {
    siteUid,
    releaseDate: '2026-12-03',
    label: 'Merged',
    detectionSource: 'pr_merge',
  });

  const prices = 'https://north.example/prices';
  const fetchedAt = '2026-12-05T00:00:00Z';
  addSiteFetch(workspace, { siteUid, target: 'url', url: prices, fetchedAt, httpStatus: 404 });

  const week = await call('site.investigation', { siteUid, days: 7 });
  expect(week).toMatchObject({
    dataThrough: LAST,
    previous: { startDate: '2026-11-21', clicks: 175 },
    current: { startDate: WEEK, clicks: 140 },
    clicksChange: -35,
    queries: [{ key: 'lunch menu', clicksChange: -49 }],
    autopsy: {
      state: 'decline',
      beforeLatestRelease: { releaseDate: '2026-12-01', days: 3, previousClicks: 75, currentClicks: 60 },
    },
    freeze: { active: true, until: '2099-01-31' },
  });
  expect(week.pages.map(({ key, clicksChange }) => [key, clicksChange])).toEqual([
    ['https://north.example/menu', -49],
    ['https://north.example/drains', -14],
    ['https://north.example/prices', -7],
  ]);
  const [menu, drains, deleted] = week.pages;
  expect(deleted).toMatchObject({ key: prices, next: expect.stringContaining('HTTP 404: bring it back') });
  expect(menu!.queries).toMatchObject([
    { key: 'lunch menu', clicksChange: -42, competing: [{ url: 'https://north.example/drains', clicks: 7 }] },
  ]);
  expect(drains!.freeze).toEqual({ active: true, until: '2099-01-31' });
  expect(week.releases).toMatchObject([
    { id: String(latest.id), frozen: true, wholeSite: false, pages: ['https://north.example/drains'] },
    { date: '2026-11-22', frozen: false, wholeSite: true, pages: [] },
  ]);
  expect(week.daily).toHaveLength(14);

  // The window shows the review beside the investigation only while both tell the same.
  const { week: reviewed } = await call('site.opportunityReview', { siteUid, path: '/menu' });
  expect(reviewed).toMatchObject({
    preStart: week.previous!.startDate,
    postEnd: week.current!.endDate,
    preClicks: menu!.previous.clicks,
    postClicks: menu!.current.clicks,
  });

  const followed = await call('site.investigation', { siteUid, exactPaths: ['/', '/menu', '/unknown'] });
  expect(followed.pages.map(({ key, clicksChange }) => [key, clicksChange])).toEqual([
    ['https://north.example/menu', -49],
    ['https://north.example/', 35],
  ]);
});

test('a page that is followed by its path alone is told its own searches, and with all its addresses those of all', async () => {
  const { layout, gsc, workspace } = await openWorkspace();
  const siteUid = searchedSite({ gsc, workspace }, 'north', {
    ...{ last: LAST, count: 56 },
    day(date) {
      const clicks = date <= '2026-11-06' ? 8 : 2;
      const pages = { '/gas': clicks, '/gas?utm_source=gbp': clicks };
      const row = { query: 'gas', clicks, impressions: 100, position: 4 };
      return { clicks: 2 * clicks, pages, pairs: Object.keys(pages).map((path) => ({ ...row, path })) };
    },
  });
  const lostBy = (exactPaths?: string[]) => {
    const request = { siteUid, now: new Date('2026-12-07T00:00:00Z'), ...(exactPaths && { exactPaths }) };
    const { pages } = investigation({ dataDir: layout.root, gsc, workspace }, request);
    return pages.map(({ clicksChange, queries }) => [clicksChange, queries[0]!.clicksChange]);
  };
  expect([lostBy(['/gas']), lostBy()]).toEqual([[[-168, -168]], [[-336, -336]]]);
});

test('a loss that can be chance is followed to a page that is known to be gone', async () => {
  const { layout, gsc, workspace } = await openWorkspace();
  const pages = (date: string) => ({ '/': 10, '/prices': date < '2026-11-07' && date.endsWith('5') ? 1 : 0 });
  const siteUid = searchedSite({ gsc, workspace }, 'south', {
    ...{ last: LAST, count: 56 },
    day: (date) => ({ clicks: date > '2026-11-06' ? 10 : 11, pages: pages(date) }),
  });
  const told = () => {
    const now = new Date('2026-12-07T00:00:00Z');
    return investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, now }).next;
  };
  expect(told()).toContain('Change nothing');
  const prices = { siteUid, target: 'url', url: 'https://south.example/prices', httpStatus: 404 } as const;
  addSiteFetch(workspace, { ...prices, fetchedAt: '2026-12-05T00:00:00Z' });
  expect(told()).toMatch(/^Begin with \/prices\. The page answers with HTTP 404: bring it back/);
});

test('where Google hardly shows a site any more, its pages are told no other cause', async () => {
  const { layout, gsc, workspace } = await openWorkspace();
  const siteUid = searchedSite({ gsc, workspace }, 'north', {
    ...{ last: LAST, count: 56 },
    day: (date) => {
      const clicks = date <= '2026-11-06' ? 20 : date.endsWith('5') ? 1 : 0;
      return { clicks, pages: { '/menu': clicks } };
    },
  });
  const now = new Date('2026-12-07T00:00:00Z');
  const { next, pages } = investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, now });
  expect([next, pages[0]!.next]).toEqual([
    expect.stringContaining('hardly shows them'),
    expect.stringContaining('hardly shows it'),
  ]);
});

test('where a site answers at an address that its property doesn’t count, that is what it and each lost page are told', async () => {
  const { layout, gsc, workspace } = await openWorkspace();
  const siteUid = searchedSite({ gsc, workspace }, 'north', {
    ...{ last: LAST, count: 56 },
    day: (date) =>
      date < '2026-11-20' ? { clicks: 20, pages: { '/': 9, '/gas': 11 } } : { pages: { '/': 0 } },
  });
  const investigate = (finalUrl: string) => {
    addSiteCheck(workspace, { siteUid, finalUrl, checkedAt: isoUtcNow(), vantage: 'here', outcome: 'ok' });
    const now = new Date('2026-12-07T00:00:00Z');
    const { next, pages } = investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, now });
    return [next, pages.find(({ key }) => key.endsWith('/gas'))?.next];
  };
  const moved = expect.stringMatching(/^The site answers at https:\/\/south\.example, /);
  expect(investigate('https://north.example/')).toEqual([
    expect.stringContaining('fewer people search'),
    expect.stringContaining('hardly shows it'),
  ]);
  expect(investigate('https://south.example/')).toEqual([moved, moved]);
});

test.each([
  [['/fitzroy'], ['/fitzroy']],
  [['/fitzroy', '/carlton'], []],
])('the home page of clinics at %j competes with %j for who searches nearby', async (clinics, competing) => {
  const { layout, gsc, workspace } = await openWorkspace();
  const siteUid = searchedSite({ gsc, workspace }, 'physio', {
    ...{ last: LAST, count: 14 },
    day: (date) => {
      const home = date >= WEEK ? 2 : 9;
      const pair = (path: string, clicks: number) => ({
        ...{ query: 'physio near me', path, clicks, impressions: 100, position: 4 },
      });
      // On the map, the business has a link of its own.
      const pairs = ['/', '/contact?utm_source=gbp'].map((path) => pair(path, home));
      pairs.push(...clinics.map((path) => pair(path, 5)));
      return { clicks: home + 5 * clinics.length, pages: { '/': home }, pairs };
    },
  });
  const { pages } = investigation(
    { dataDir: layout.root, gsc, workspace },
    { siteUid, days: 7, now: new Date('2026-12-07T00:00:00Z') },
  );
  expect(pages[0]!.queries[0]!.competing.map(({ url }) => new URL(url).pathname)).toEqual(competing);
});

test('nothing is estimated or ranked without every day', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const missing = (date: string) => (date === WEEK ? null : day(date));
  const siteUid = searchedSite(stores, 'south', { last: LAST, count: 14, day: missing });
  const found = await call('site.investigation', { siteUid, days: 7 });
  expect(found).toMatchObject({
    previous: { knownDays: 7, clicks: 175 },
    current: { knownDays: 6, clicks: 120 },
    clicksChange: null,
    pages: [],
    queries: [],
    pageCoverage: { previousDays: 7, currentDays: 6 },
    autopsy: { state: 'incomplete', factors: [], beforeLatestRelease: null },
  });
  expect(found.daily.filter(({ clicks }) => clicks === null)).toEqual([{ date: WEEK, clicks: null }]);
  expect(await call('site.searchChanges', { siteUid, days: 7 })).toMatchObject({
    clicksChange: null,
    impressionsChange: null,
  });

  const unlinked = siteIn(stores.workspace, { slug: 'unlinked', domain: 'unlinked.example' });
  expect(await call('site.investigation', { siteUid: unlinked })).toMatchObject({
    property: null,
    previous: null,
    daily: [],
  });
});

test('until Google lists the pages of the last days, the periods end before them', async () => {
  const stores = await openWorkspace();
  const site: MadeUpSite = { slug: 'late', kind: 'trade', clicks: 40, pages: { '/': 0.6, '/menu': 0.4 } };
  const changes = [{ from: '2026-11-10', pages: ['/menu'], times: 0.2 }];
  const collected = { first: '2026-09-01', last: LAST, daysWithoutPages: 2 };
  const siteUid = collectedSite(stores, { ...site, changes }, collected);
  const { layout, gsc, workspace } = stores;
  const now = new Date(`${LAST}T12:00:00Z`);
  const found = investigation({ dataDir: layout.root, gsc, workspace }, { siteUid, now });
  expect(found).toMatchObject({
    dataThrough: LAST,
    current: { endDate: '2026-12-02', knownDays: 28 },
  });
  expect(found.pages[0]).toMatchObject({ key: 'https://late.example/menu' });
});

test('the pages of a larger site on the same property are left to that site', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'east', { last: LAST, count: 0, day: () => null });
  siteIn(stores.workspace, { slug: 'shop', domain: 'shop.east.example' });
  addSearchDays(stores, siteUid, 'https://', {
    last: LAST,
    count: 14,
    day: (date) => {
      const clicks = date >= WEEK ? 1 : 5;
      const mugs = Array.from({ length: 60 }, (_, mug) => [`shop.east.example/mugs/${mug}`, 4 * clicks]);
      return { pages: { 'east.example/menu': clicks, ...Object.fromEntries(mugs) } };
    },
  });
  const { pages } = await call('site.investigation', { siteUid, days: 7 });
  expect(pages.map(({ key }) => key)).toEqual(['https://east.example/menu']);
  const changes = await call('site.searchChanges', { siteUid, days: 7 });
  expect(changes.pages.losses).toHaveLength(1);
});
