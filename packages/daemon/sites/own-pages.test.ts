import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addSearchDays } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { propertyOrigins } from './own-pages.ts';

test.each([
  {
    site: 'that moved, and is still known by its old address',
    properties: ['sc-domain:fern.example', 'sc-domain:oak.example'],
    page: 'https://oak.example/',
  },
  {
    site: 'that is a folder beside another site',
    properties: ['https://garden.example/fern/'],
    page: 'https://garden.example/fern/',
  },
])('a site $site has all that its present property counts', async ({ properties, page }) => {
  const { stores } = (await startWorld()).service.context;
  siteIn(stores.workspace, { slug: 'garden', url: 'https://garden.example/' });
  const siteUid = siteIn(stores.workspace, {
    url: 'https://fern.example/',
    gsc_property: properties.at(-1)!,
  });
  for (const property of properties) {
    activateSource(stores.gsc, siteUid, property);
    const address = property === properties.at(-1) ? page : 'https://fern.example/';
    addSearchDays(stores, siteUid, '', {
      last: '2026-12-04',
      count: 1,
      day: () => ({ clicks: 1, pages: { [address]: 1 } }),
    });
  }
  const own = [new URL(page).origin];
  expect(propertyOrigins(stores, getSite(stores.workspace, siteUid)!)).toMatchObject({ own, others: [] });
});

test('a site below one that Drumel does not know has none of its pages, however little it is clicked itself', async () => {
  const { stores } = (await startWorld()).service.context;
  const property = 'sc-domain:fern.example';
  const siteUid = siteIn(stores.workspace, { url: 'https://blog.fern.example/', gsc_property: property });
  activateSource(stores.gsc, siteUid, property);
  addSearchDays(stores, siteUid, 'https://', {
    last: '2026-12-04',
    count: 1,
    day: () => ({ clicks: 5, pages: { 'fern.example/': 5, 'blog.fern.example/': 0 } }),
  });
  expect(propertyOrigins(stores, getSite(stores.workspace, siteUid)!)).toMatchObject({
    own: ['https://blog.fern.example'],
    others: ['https://fern.example'],
  });
});

test.each([
  ['was never clicked', () => 0],
  ['lost all its clicks', (date: string) => (date < '2026-11-01' ? 10 : 0)],
])('a site that %s has none of the pages of one beside it', async (_what, clicks) => {
  const { stores } = (await startWorld()).service.context;
  const property = 'sc-domain:fern.example';
  const siteUid = siteIn(stores.workspace, { url: 'https://book.fern.example/', gsc_property: property });
  activateSource(stores.gsc, siteUid, property);
  addSearchDays(stores, siteUid, 'https://', {
    last: '2026-12-04',
    count: 70,
    day: (date) => ({ pages: { 'book.fern.example/': clicks(date), 'shop.fern.example/': 50 } }),
  });
  expect(propertyOrigins(stores, getSite(stores.workspace, siteUid)!)).toMatchObject({
    own: ['https://book.fern.example'],
    others: ['https://shop.fern.example'],
  });
});

test('a site that moved has its new address, also where the old one was clicked once more months later', async () => {
  const { stores } = (await startWorld()).service.context;
  const property = 'sc-domain:fern.example';
  const siteUid = siteIn(stores.workspace, { url: 'https://old.fern.example/', gsc_property: property });
  activateSource(stores.gsc, siteUid, property);
  const atOld = (date: string) => (date < '2026-07-01' ? 20 : Number(date === '2026-10-10'));
  addSearchDays(stores, siteUid, 'https://', {
    last: '2026-12-04',
    count: 200,
    day: (date) => ({
      pages: { 'old.fern.example/': atOld(date), 'new.fern.example/': date < '2026-07-01' ? 0 : 20 },
    }),
  });
  expect(propertyOrigins(stores, getSite(stores.workspace, siteUid)!)).toMatchObject({
    own: ['https://old.fern.example', 'https://new.fern.example'],
    others: [],
  });
});
