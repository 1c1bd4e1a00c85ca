import { expect, test } from 'vitest';
import { startWorld } from '#test/world/world.ts';

test('a location keeps what a later save leaves out, and stays with its site', async () => {
  const { call } = await startWorld();
  const siteOf = async (slug: string) => {
    const address = `https://${slug}.example`;
    const { site } = await call('sites.create', { slug, name: slug, domain: address, url: address });
    return site.site_uid;
  };
  const siteUid = await siteOf('acme');
  const otherSite = await siteOf('other');
  const { location } = await call('locations.upsert', {
    siteUid,
    label: 'Acme',
    gbpCid: '42',
    serviceAreas: ['Perth'],
    centerLat: -31.95,
    centerLng: 115.86,
    gridSize: 5,
    isSabHiddenAddress: true,
    active: false,
  });

  const { id } = location;
  const saved = await call('locations.upsert', {
    id,
    siteUid,
    label: 'Acme Perth',
    gbpCid: null,
    active: true,
  });
  expect(saved.location).toEqual({ ...location, label: 'Acme Perth', gbp_cid: null, active: 1 });
  const elsewhere = { code: 'not_found', message: 'That location is not on this site.' };
  await expect(call('locations.upsert', { id, siteUid: otherSite, label: '' })).rejects.toMatchObject(
    elsewhere,
  );
  await expect(call('locations.upsert', { id: 'x', siteUid, label: '' })).rejects.toMatchObject(elsewhere);

  await call('locations.upsert', { siteUid, label: 'Closed', active: false });
  expect((await call('locations.list', { siteUid })).locations).toHaveLength(2);
  expect(await call('locations.list', { siteUid, activeOnly: true })).toEqual({
    locations: [saved.location],
  });
  expect(await call('locations.delete', { id })).toEqual({ deleted: true });
  expect(await call('locations.delete', { id })).toEqual({ deleted: false });
});

test('a location that no map check could be made around is refused', async () => {
  const { call } = await startWorld();
  const { site } = await call('sites.create', {
    slug: 'acme',
    name: 'Acme',
    domain: 'acme.example',
    url: '',
  });
  const place = { siteUid: site.site_uid, label: 'Acme', centerLat: -31.95, centerLng: 115.86 };
  const cases = [
    [{ label: ' ' }, 'label'],
    [{ centerLat: 95 }, 'centerLat'],
    [{ centerLng: null }, 'centerLat'],
    [{ centerLat: 0, centerLng: 0 }, 'centerLat'],
    [{ gridRadiusKm: -4 }, 'gridRadiusKm'],
  ] as const;
  for (const [change, field] of cases) {
    await expect(call('locations.upsert', { ...place, ...change })).rejects.toMatchObject({
      code: 'invalid_input',
      details: { field },
    });
  }
  expect(await call('locations.list', { siteUid: site.site_uid })).toEqual({ locations: [] });
});
