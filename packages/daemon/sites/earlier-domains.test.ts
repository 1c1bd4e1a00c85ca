import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';
import { ownAddresses } from './own-hosts.ts';

const DAYS = { last: '2026-12-04', count: 70, day: () => ({ clicks: 7, pages: { '/': 7 } }) };
const KEPT =
  "The history of sc-domain:fern.example is kept, and shows again once that property is chosen in the site's settings";

test('a site that moved is known by its earlier domain, and its history is there whichever property it has', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, clock, internet } = world;
  const { stores } = world.service.context;
  const siteUid = searchedSite(stores, 'fern', DAYS, {
    sitemap_url: 'https://fern.example/map.xml',
    bing_site_url: 'https://elsewhere.example/',
  });
  const move = (domain: string) => call('sites.update', { siteUid, domain, url: `https://${domain}` });
  const isOwn = (address: string) =>
    ownAddresses(stores.workspace, getSite(stores.workspace, siteUid)!)(address);
  await clock.sleep(3 * DAY_MS);
  const before = await call('site.timeline', { siteUid });

  // What was mistyped was never the site's.
  await move('rival.example');
  await clock.sleep(5 * MINUTE_MS);
  const { site } = await move('bright.example');
  expect(site).toMatchObject({ sitemap_url: null, bing_site_url: 'https://elsewhere.example/' });
  expect(['https://www.fern.example/prices', 'bright.example', 'rival.example'].map(isOwn)).toEqual([
    ...[true, true, false],
  ]);
  // Like a new site, it is looked for with "www." as well.
  internet.host(
    'www.bright.example',
    () => new Response('Hello', { headers: { 'content-type': 'text/html' } }),
  );
  await call('runs.snapshot', { siteUid });
  expect((await call('sites.get', { siteUid })).site.url).toBe('https://www.bright.example');
  const { items } = await call('inbox.list', { siteUid });
  expect(items).toContainEqual(
    expect.objectContaining({ title: "The site's Search Console property is still that of fern.example." }),
  );

  await call('sites.update', { siteUid, gscProperty: 'sc-domain:bright.example' });
  const after = await call('site.timeline', { siteUid });
  expect(after.gscCoverage.label).toContain(KEPT);
  expect((await call('site.history', { siteUid })).caveats).toContainEqual(expect.stringContaining(KEPT));
  expect((await call('reports.preview', { siteUid, month: '2026-11' })).data.search).toMatchObject({
    current: { clicks: null },
    note: "The figures for November 2026 belong to the site's earlier entry at Google, and are kept apart.",
  });

  await move('fern.example');
  await call('sites.update', { siteUid, gscProperty: 'sc-domain:fern.example' });
  expect((await call('site.timeline', { siteUid })).timeline).toEqual(before.timeline);
});
