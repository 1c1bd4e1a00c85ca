import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';
import { sortQueries } from './follow-settings.ts';

const DAYS = {
  last: '2026-12-04',
  count: 70,
  day: () => ({ clicks: 7, pages: { '/': 7 }, queries: { 'hot water': 7 } }),
};
const KEPT =
  "The history of sc-domain:fern.example is kept, and shows again once that property is chosen in the site's settings";

test('a site that moved is told where its history is, and has it again with its earlier property', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const siteUid = searchedSite(service.context.stores, 'fern', DAYS, {
    sitemap_url: 'https://fern.example/map.xml',
    bing_site_url: 'https://elsewhere.example/',
  });
  const move = (domain: string) =>
    call('sites.update', {
      ...{ siteUid, domain, url: `https://${domain}`, gscProperty: `sc-domain:${domain}` },
    });
  const clicks = async () => (await call('site.timeline', { siteUid })).timeline.map((day) => day.gscClicks);
  const before = await clicks();

  const { site } = await move('bright.example');
  expect(site).toMatchObject({ sitemap_url: null, bing_site_url: 'https://elsewhere.example/' });
  const after = await call('site.timeline', { siteUid });
  expect(after.gscCoverage.label).toContain(KEPT);
  expect((await call('site.history', { siteUid })).caveats).toContainEqual(expect.stringContaining(KEPT));
  expect((await call('reports.preview', { siteUid, month: '2026-11' })).data.search).toMatchObject({
    current: { clicks: null },
    note: "The figures for November 2026 belong to the site's earlier entry at Google, and are kept apart.",
  });

  // Google has nothing of the new address before the move, and the days are collected all the same.
  const { gsc } = service.context.stores;
  activateSource(gsc, siteUid, 'sc-domain:bright.example');
  addSearchDays(service.context.stores, siteUid, 'https://bright.example', DAYS);
  run(
    gsc.db,
    `DELETE FROM gsc_daily_site WHERE date < '2026-11-20' AND source_id = (SELECT max(source_id) FROM gsc_sources)`,
  );
  const { previous, current, caveats } = await call('site.history', { siteUid });
  expect([previous.clicks, current.clicks]).toEqual([null, 15 * 7]);
  expect(caveats).toContain(`Search Console figures begin on 20 Nov 2026. ${KEPT}.`);
  const { gscCoverage } = await call('site.timeline', { siteUid });
  expect(gscCoverage.label).toBe(`Collected to 4 Dec 2026 · ${KEPT}`);

  await move('fern.example');
  await expect.poll(clicks).toEqual(before);
});

test('the days before Google first showed a site are unknown wherever its searches are compared', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'fern', DAYS, { brand_exclude_regex: 'fern' });
  run(stores.gsc.db, `DELETE FROM gsc_daily_site WHERE date < '2026-11-20'`);
  await sortQueries(service.context, siteUid);
  const { timeline } = await call('site.timeline', { siteUid });
  const clicksOn = (day: string) => {
    const { gscClicks, gscNonBrandClicks } = timeline.find(({ date }) => date === day)!;
    return [gscClicks, gscNonBrandClicks];
  };
  expect([clicksOn('2026-11-19'), clicksOn('2026-11-20')]).toEqual([
    [null, null],
    [7, 7],
  ]);
  const { daily, ...changes } = await call('site.investigation', { siteUid, days: 14 });
  expect(changes).toMatchObject({
    previous: { clicks: 7, knownDays: 1 },
    current: { clicks: 98, knownDays: 14 },
    clicksChange: null,
    next: expect.stringContaining('since 20 Nov 2026'),
    pageCoverage: { previousDays: 1, currentDays: 14 },
  });
  expect(daily.filter((day) => day.clicks === null)).toHaveLength(13);
  // Only 70 days have been collected.
  const longer = await call('site.investigation', { siteUid, days: 90 });
  expect(longer.next).toContain('Collect the days that are missing');
  const [row] = (await call('portfolio.list')).rows;
  // The latest total is as Google counted it, or no new site would have one for a month.
  expect(row).toMatchObject({ gsc_clicks_28d: 15 * 7, gsc_clicks_prev_28d: null });
  for (const shown of [row!.gsc_daily_sparkline, row!.gsc_property_trend!.clicks]) {
    expect(shown.filter((day) => day !== null)).toEqual(Array(15).fill(7));
  }
});
