import { expect, test } from 'vitest';
import { MINUTE_MS } from '#shared/durations.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';

const listing = (place: number, name: string) => ({
  type: 'maps_search',
  rank_group: place,
  title: name,
  domain: `www.${name}.example`,
  cid: `cid-${name}`,
});

async function worldWithSite() {
  const world = await startWorld({ dueTasks: [] });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  const { site } = await world.call('sites.create', {
    ...{ slug: 'tidewell', name: 'Tidewell', domain: 'tidewell.example' },
    url: 'https://tidewell.example/',
  });
  return { world, provider, siteUid: site.site_uid };
}

test('a map grid is priced, bought once and shown whole, also when another size was checked on the same day', async () => {
  const { world, provider, siteUid } = await worldWithSite();
  const asked = { siteUid, queryText: ' plumber ', mode: 'live' as const };
  await expect(world.call('geoGrid.run', asked)).rejects.toMatchObject({ code: 'invalid_input' });
  const place = async (label: string, centerLat: number) => {
    const { location } = await world.call('locations.upsert', {
      siteUid,
      label,
      centerLat,
      centerLng: 144.3,
    });
    return location.id;
  };
  await place('Depot', -37);
  const locationId = await place('Shop', -38.15);
  await expect(world.call('geoGrid.run', { ...asked, dryRun: false })).rejects.toThrow('price preview');

  provider.pages.set('plumber', [
    { ...listing(1, 'advertiser'), type: 'maps_paid_item' },
    ...['first', 'second', 'third', 'tidewell'].map((name, at) => listing(at + 1, name)),
  ]);
  const buy = async (gridSize: 5 | 7) => {
    const { result } = await world.call('geoGrid.run', { ...asked, locationId, gridSize, radiusKm: 6 });
    expect(result!.preview).toMatchObject({
      method: 'geoGrid.run',
      payload: { keyword: 'plumber', centerLat: -38.15, gridSize, radiusKm: 6 },
    });
    const { job } = await world.call('paid.confirm', { previewId: result!.preview!.previewId });
    expect(job).toMatchObject({ kind: 'geo_grid', state: 'succeeded' });
    return result!.estimatedMicros;
  };
  const shown = () => world.call('geoGrid.snapshot', { siteUid });
  expect(await buy(7)).toBe(49 * 2_000);
  expect(await shown()).toMatchObject({
    gridSize: 7,
    totalPins: 49,
    avgRank: 4,
    location: { label: 'Shop' },
  });

  // A rival's average is over all points where it is found, as the site's own is.
  const names = ['first', 'second', 'third'];
  expect((await shown()).competitorHistory.slice(1)).toMatchObject(
    names.map((name, at) => ({ name, points: [{ avgRank: at + 1, top3Pins: 49 }] })),
  );

  // The outer corners and the middle lie where they lay before.
  expect(await buy(5)).toBe(16 * 2_000);
  const small = await shown();
  expect(small).toMatchObject({
    gridSize: 5,
    totalPins: 25,
    radiusKm: 6,
    centerLat: -38.15,
    top3HitCount: 0,
  });
  expect(small.pins.map(({ row, col }) => row * 5 + col)).toEqual([...Array(25).keys()]);
  expect(small.pins[0]!.lat).toBeGreaterThan(small.pins[24]!.lat);
  expect(small.pins[0]!.lng).toBeLessThan(small.pins[24]!.lng);

  // Asked for again, the first is shown again, and costs nothing.
  await world.clock.advance(MINUTE_MS);
  expect(await buy(7)).toBe(0);
  expect(await shown()).toMatchObject({ gridSize: 7, totalPins: 49 });
  expect(provider.book).toHaveLength(49 + 16);
});

test('a map grid is one, though midnight passes meanwhile or some of its points were bought the day before', async () => {
  const { world, provider, siteUid } = await worldWithSite();
  await world.call('locations.upsert', { siteUid, label: 'Depot', centerLat: -38.15, centerLng: 144.3 });
  const grid = async (gridSize: 5 | 7) => {
    const { result } = await world.call('geoGrid.run', {
      ...{ siteUid, queryText: 'plumber', radiusKm: 6, gridSize },
      mode: 'live',
    });
    await world.call('paid.confirm', { previewId: result!.preview!.previewId });
    const { selectedDate, totalPins } = await world.call('geoGrid.snapshot', { siteUid });
    return { selectedDate, totalPins };
  };
  world.clock.set('2026-12-08T23:59:59Z');
  provider.pages.set('plumber', () => {
    if (provider.book.length === 20) world.clock.set('2026-12-09T00:00:01Z');
    return [listing(1, 'tidewell')];
  });
  expect(await grid(7)).toEqual({ selectedDate: '2026-12-08', totalPins: 49 });
  expect(await grid(5)).toEqual({ selectedDate: '2026-12-09', totalPins: 25 });
});

test.each<[place: string, listings: string[], own: string, rivals: string[]]>([
  [
    'Workshop',
    ['Workshop', 'Tidewell Dental', 'Tidewell Pty Ltd'],
    'Tidewell Pty Ltd',
    ['Workshop', 'Tidewell Dental'],
  ],
  ['Bayside Drains', ['Tidewell Dental', 'Bayside Drains'], 'Bayside Drains', ['Tidewell Dental']],
  ['Tidewell Belmont', ['Tidewell', 'Belmont', 'Tidewell Belmont'], 'Tidewell Belmont', ['Belmont']],
])(
  'a business at "%s" is told by its name among %j, where no listing leads to a page of its own',
  async (label, titles, own, rivals) => {
    const { world, provider, siteUid } = await worldWithSite();
    await world.call('locations.upsert', { siteUid, label, centerLat: -38.15, centerLng: 144.3 });
    const found = titles.map((title, at) => ({ ...listing(at + 1, title), domain: 'www.facebook.com' }));
    provider.pages.set('plumber', found);
    const { result } = await world.call('geoGrid.run', { siteUid, queryText: 'plumber', mode: 'live' });
    await world.call('paid.confirm', { previewId: result!.preview!.previewId });
    const { avgRank, competitorHistory } = await world.call('geoGrid.snapshot', { siteUid });
    expect(avgRank).toBe(titles.indexOf(own) + 1);
    expect(competitorHistory.map(({ name }) => name)).toEqual(['Tidewell', ...rivals]);
  },
);
