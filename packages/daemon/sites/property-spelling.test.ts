import { expect, test } from 'vitest';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

test('another spelling of a property keeps the name under which its figures are', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const days = { last: '2026-12-05', count: 3, day: () => ({ clicks: 7 }) };
  const siteUid = searchedSite(stores, 'acme', days);
  const propertyAfter = async (gscProperty: string) =>
    (await call('sites.update', { siteUid, gscProperty })).site.gsc_property;

  expect(await propertyAfter(' SC-Domain:ACME.example ')).toBe('sc-domain:acme.example');
  expect((await call('portfolio.list')).rows[0]?.gsc_daily_sparkline.slice(-3)).toEqual([7, 7, 7]);

  // Nothing was collected from these.
  expect(await propertyAfter('https://acme.example')).toBe('https://acme.example');
  expect(await propertyAfter('https://acme.example/')).toBe('https://acme.example/');
  expect(await propertyAfter('sc-domain:Acme.Example')).toBe('sc-domain:acme.example');
});
