import { expect, test } from 'vitest';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

const DAYS = { last: '2026-12-04', count: 70, day: () => ({ clicks: 7, pages: { '/': 7 } }) };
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
  const before = await call('site.timeline', { siteUid });

  const { site } = await move('bright.example');
  expect(site).toMatchObject({ sitemap_url: null, bing_site_url: 'https://elsewhere.example/' });
  const after = await call('site.timeline', { siteUid });
  expect(after.gscCoverage.label).toContain(KEPT);
  expect((await call('site.history', { siteUid })).caveats).toContainEqual(expect.stringContaining(KEPT));
  expect((await call('reports.preview', { siteUid, month: '2026-11' })).data.search).toMatchObject({
    current: { clicks: null },
    note: "The figures for November 2026 belong to the site's earlier entry at Google, and are kept apart.",
  });

  await move('fern.example');
  expect((await call('site.timeline', { siteUid })).timeline).toEqual(before.timeline);
});
