import { expect, test } from 'vitest';
import { HOLIDAY_REGIONS } from '#shared/holiday-regions.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const WA_2028 =
  '2028-01-26,Australia Day\n"2028-06-05","Western Australia Day"\n2028-01-03,New Year\'s Day (observed)\n';

test("a site shows the national holidays, and its region's once it has one", async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const december = { siteUid, from: '2025-12-24', to: '2026-01-26' };
  const shown = async () => (await call('holidays.list', december)).holidays;

  expect(await shown()).toEqual([
    { date: '2025-12-25', name: 'Christmas Day', scope: 'national', origin: 'bundled' },
    { date: '2025-12-26', name: 'Boxing Day', scope: 'national', origin: 'bundled' },
    { date: '2026-01-01', name: "New Year's Day", scope: 'national', origin: 'bundled' },
    { date: '2026-01-26', name: 'Australia Day', scope: 'national', origin: 'bundled' },
  ]);
  expect(await call('holidays.setRegion', { siteUid, region: 'SA' })).toEqual({ siteUid, region: 'SA' });
  expect(await shown()).toContainEqual({
    date: '2025-12-26',
    name: 'Proclamation Day',
    scope: 'national',
    origin: 'bundled',
  });
  const inMarch = await call('holidays.list', { siteUid, from: '2026-03-01', to: '2026-03-31' });
  expect(inMarch.holidays).toEqual([
    { date: '2026-03-09', name: 'Adelaide Cup Day', scope: 'state', origin: 'bundled' },
  ]);
  expect((await call('holidays.list', { siteUid, from: '0001-01-01' })).coverage.missing).toEqual([
    { from: '0001-01-01', through: '2015-12-31' },
  ]);
  await call('holidays.setRegion', { siteUid, region: null });
  expect((await call('holidays.list', { siteUid })).coverage).toMatchObject({
    region: null,
    coversWindow: true,
    missing: [],
  });
});

test('the owner fills a year that has no data, sees first what that replaces, and takes it back', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  await call('holidays.setRegion', { siteUid, region: 'WA' });
  const window = { siteUid, from: '2027-12-27', to: '2029-02-01' };
  const before = await call('holidays.list', window);
  expect(before.coverage).toMatchObject({
    coversWindow: false,
    spans: [{ from: '2016-01-01', through: '2027-12-31', origin: 'bundled' }],
    missing: [{ from: '2028-01-01', through: '2029-02-01' }],
    ownSources: [],
  });

  const year = { region: 'WA', year: 2028, csv: WA_2028, sourceNote: ' From the list ' } as const;
  const preview = await call('holidays.add', { ...year, dryRun: true });
  expect(preview).toMatchObject({ saved: false, addedAt: null, replaces: null, sourceNote: 'From the list' });
  expect(preview.holidays.map(({ date }) => date)).toEqual(['2028-01-03', '2028-01-26', '2028-06-05']);
  expect(await call('holidays.list', window)).toEqual(before);

  const { addedAt } = await call('holidays.add', year);
  const { coverage, holidays, ownYears } = await call('holidays.list', window);
  expect(coverage).toMatchObject({
    spans: [{ origin: 'bundled' }, { from: '2028-01-01', through: '2028-12-31', origin: 'owner' }],
    missing: [{ from: '2029-01-01', through: '2029-02-01' }],
    ownSources: [{ region: 'WA', year: 2028, addedAt, holidayCount: 3 }],
  });
  expect(coverage.spans[1]!.sources).toEqual([coverage.ownSources[0]!.id]);
  expect(holidays.at(-1)).toEqual({
    date: '2028-06-05',
    name: 'Western Australia Day',
    scope: 'state',
    origin: 'owner',
  });
  expect(ownYears).toMatchObject([{ region: 'WA', holidays: preview.holidays, supersededByBundled: false }]);

  expect(await call('holidays.add', { ...year, csv: 'date,name\n2028-12-25,Christmas Day' })).toMatchObject({
    replaces: { count: 3, addedAt },
  });
  expect(await call('holidays.remove', { region: 'WA', year: 2028 })).toEqual({
    region: 'WA',
    year: 2028,
    removed: 1,
  });
  expect(await call('holidays.list', window)).toEqual(before);
});

test('without a region, a year counts once the owner has entered it for every state and territory', async () => {
  const { call } = await startWorld();
  const year = { from: '2028-01-01', to: '2028-12-31' };
  for (const [index, region] of HOLIDAY_REGIONS.entries()) {
    expect((await call('holidays.list', year)).coverage.coversWindow).toBe(false);
    await call('holidays.add', {
      region,
      year: 2028,
      csv: `2028-01-26,Australia Day\n2028-03-0${index + 1},Own Day`,
    });
  }
  const { coverage, holidays } = await call('holidays.list', year);
  expect(coverage).toMatchObject({ coversWindow: true, missing: [] });
  expect(coverage.ownSources).toHaveLength(8);
  expect(holidays).toEqual([
    { date: '2028-01-26', name: 'Australia Day', scope: 'national', origin: 'owner' },
  ]);
});

test('dates that cannot be kept are refused whole', async () => {
  const { call } = await startWorld();
  const cases = [
    { csv: ' \n' },
    { csv: '2028-02-30,No such day' },
    { csv: '26/01/2028,Australia Day' },
    { csv: '2027-01-26,Last year' },
    { csv: '2028-01-26' },
    { csv: '2028-01-26,Australia Day\n2028-01-26,Again' },
    { csv: `2028-01-26,${'x'.repeat(81)}` },
    { csv: WA_2028, sourceNote: 'x'.repeat(301) },
    { csv: WA_2028, year: 1999 },
    { csv: '2027-01-26,Australia Day', year: 2027, code: 'conflict' },
  ];
  for (const { code = 'invalid_input', ...input } of cases) {
    const added = call('holidays.add', { region: 'WA', year: 2028, ...input });
    await expect(added, JSON.stringify(input)).rejects.toMatchObject({ code });
  }
  expect((await call('holidays.list')).ownYears).toEqual([]);
});
