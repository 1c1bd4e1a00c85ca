/*
 * Stores search days and page checks in a test world, then asks site.pageChanges for what the two
 * add up to. Checks lie on chosen days around a step in the clicks, so the periods on either side
 * have sums that can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

test('a changed page has its searches of the week before and after, and keeps its parameters to itself', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'north', {
    last: '2026-12-04',
    count: 40,
    // The step on 20 November falls between the checks of the 18th and the 22nd, in the days that
    // neither period counts. Before are 7 days of 2 clicks, so 14, and after are 7 days of 5, so
    // 35.
    day: (date) => ({ pages: { '/prices': date < '2026-11-20' ? 2 : 5 } }),
  });
  const seen = (path: string, day: string, title: string, links: string[] | null = null) =>
    recordPageContentHash(stores.workspace, {
      siteUid,
      pageUrl: `https://north.example${path}`,
      observedAt: `${day}T20:00:00Z`,
      httpStatus: 200,
      rawHtmlSha256: 'a'.repeat(64),
      title,
      internalLinks: links,
    });
  seen('/prices', '2026-11-18', 'Prices', ['/', '/old']);
  seen('/prices', '2026-11-22', 'New prices', ['/', '/new']);
  seen('/find?name=mary', '2026-11-18', 'Results');
  // Found on 3 December, this needs searches through the 10th. They end on the 4th, so its state
  // is waiting.
  seen('/find?name=mary', '2026-12-03', 'No results');
  createRelease(stores.workspace, {
    siteUid,
    releaseDate: '2026-12-03',
    label: 'Search',
    affectedPrefixes: ['/find'],
  });

  const { total, changes } = await world.call('site.pageChanges', { siteUid });
  expect(total).toBe(2);
  expect(changes[0]).toMatchObject({
    url: 'https://north.example/find',
    path: '/find',
    queryOmitted: true,
    variant: expect.stringMatching(/^\w{6}$/),
    release: { title: 'Search' },
    performance: {
      state: 'waiting',
      after: { startDate: '2026-12-04', endDate: '2026-12-10', clicks: null },
    },
  });
  expect(JSON.stringify(changes)).not.toContain('mary');
  expect(changes[1]).toMatchObject({
    path: '/prices',
    fields: ['title', 'links'],
    links: { added: ['/new'], removed: ['/old'], addedCount: 1, removedCount: 1 },
    release: null,
    performance: {
      state: 'ready',
      before: { startDate: '2026-11-11', endDate: '2026-11-17', knownDays: 7, clicks: 14 },
      after: { startDate: '2026-11-23', endDate: '2026-11-29', clicks: 35 },
    },
  });
  const { day } = changes[1]!;
  // The change of /prices has no release and stays in the list for its day. That of /find belongs
  // to one, so its own day has none left.
  expect(await world.call('site.pageChanges', { siteUid, unloggedDay: day })).toMatchObject({ total: 1 });
  expect(await world.call('site.pageChanges', { siteUid, unloggedDay: changes[0]!.day })).toMatchObject({
    total: 0,
  });
});

test('an index file that searches know only by its folder has the searches of that', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  // Searches know only /doors/, while the checks are of /doors/index.html. The 21 clicks are 7
  // days of 3, found once the index file is taken off the path.
  const day = () => ({ pages: { '/doors/': 3 } });
  const siteUid = searchedSite(stores, 'north', { last: '2026-12-04', count: 40, day });
  // The date in the title is what makes the second check a change.
  for (const date of ['2026-11-18', '2026-11-22']) {
    recordPageContentHash(stores.workspace, {
      siteUid,
      pageUrl: 'https://north.example/doors/index.html',
      observedAt: `${date}T20:00:00Z`,
      httpStatus: 200,
      rawHtmlSha256: 'a'.repeat(64),
      title: `Doors since ${date}`,
    });
  }
  const { changes } = await world.call('site.pageChanges', { siteUid });
  expect(changes).toMatchObject([
    { path: '/doors/index.html', performance: { measuredPath: '/doors/', after: { clicks: 21 } } },
  ]);
});
