import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { replaceGa4Organic } from '#engine/storage/workspace/ga4-organic.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { collectedSite } from '#test/judgements/collected-site.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const LAST = '2026-12-04';
const sydney = { time_zone: 'Australia/Sydney' };

function visits(date: string, organicSessions: number) {
  return {
    date,
    reported: true as const,
    sessions: 100,
    engagedSessions: 90,
    keyEventsRaw: null,
    organicSessions,
    aiAssistantSessions: null,
    aiAssistantChannelSessions: null,
    aiAssistantSourceSessions: null,
    gbpSessions: null,
  };
}

test('a history compares the latest days with searches, and what was not collected stays unknown', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(
    stores,
    'north',
    {
      last: LAST,
      count: 14,
      day: (date) => {
        if (date === '2026-11-25') return null;
        const isLater = date > '2026-11-27';
        return { clicks: isLater ? 3 : 5, pages: { '/': isLater ? 3 : 5, '/new': isLater ? 1 : 0 } };
      },
    },
    { ...sydney, ga4_property_id: '123' },
  );
  const propertyId = 'properties/123';
  upsertGa4Daily(stores.workspace, {
    siteUid,
    propertyId,
    gbpSessionsStatus: 'not_configured',
    rows: [visits('2026-12-02', 8), visits('2026-12-03', 0), { date: LAST, reported: false }],
  });
  replaceGa4Organic(stores.workspace, siteUid, propertyId, 'sessionSource', [
    { date: '2026-12-02', truncated: false, rows: [{ key: 'google', sessions: 8, engagedSessions: 6 }] },
    { date: '2026-12-03', truncated: false, rows: [] },
  ]);

  const history = await call('site.history', { siteUid, days: 7 });
  expect(history).toMatchObject({
    days: 7,
    today: '2026-12-08',
    searchFrom: '2026-11-21',
    searchThrough: LAST,
    organicThrough: '2026-12-03',
    previous: { startDate: '2026-11-21', endDate: '2026-11-27', searchDays: 6, clicks: 30 },
    current: {
      startDate: '2026-11-28',
      endDate: LAST,
      searchDays: 7,
      clicks: 21,
      impressions: 280,
      ctrPercent: 7.5,
      position: 4,
      organicDays: 2,
      sessions: 8,
      engagedDays: 2,
      engagedSessions: 6,
      aiDays: 0,
      aiSessions: null,
    },
    // With a day missing, nobody knows which pages moved.
    pages: { previousDays: 6, currentDays: 7, gains: [], losses: [] },
  });
  expect(history.previous.daily[4]).toEqual({
    date: '2026-11-25',
    clicks: null,
    impressions: null,
    ctrPercent: null,
    position: null,
    sessions: null,
    engagedSessions: null,
    aiSessions: null,
  });
  expect(history.current.daily.map(({ date }) => date)).toEqual(datesBetween('2026-11-28', LAST));
  expect(history.current.daily[5]).toMatchObject({ sessions: 0, engagedSessions: 0 });
});

test('periods apart are compared without the days between them, and can neither meet nor be in the future', async () => {
  const { call, service } = await startWorld();
  const siteUid = searchedSite(
    service.context.stores,
    'north',
    {
      last: LAST,
      count: 30,
      day: (date) => {
        const clicks = date >= '2026-11-28' ? 3 : date >= '2026-11-14' ? 50 : 1;
        const position = date === LAST ? 5 : 4;
        return { clicks, position, pages: { '/': clicks }, queries: { baker: 60 - clicks } };
      },
    },
    sydney,
  );
  const read = (dates: object) => call('site.history', { siteUid, days: 7, ...dates });
  expect(await read({ compareEndDate: '2026-11-13' })).toMatchObject({
    previous: { startDate: '2026-11-07', clicks: 7 },
    pages: { gains: [{ key: 'https://north.example/', clicksChange: 14 }], losses: [] },
    queries: { gains: [], losses: [{ key: 'baker', clicksChange: -14, current: { position: 4.14 } }] },
  });
  // Today there, of which Google knows nothing yet.
  expect(await read({ endDate: '2026-12-08' })).toMatchObject({
    current: { searchDays: 3, clicks: 9 },
    caveats: [expect.stringContaining('4 Dec 2026')],
  });
  const refusals = [
    [{ endDate: '2026-12-09' }, 'Choose today or an earlier date.'],
    [{ endDate: '0001-01-13' }, 'Choose a later date to include both periods.'],
    [
      { endDate: '2026-12-01', compareEndDate: '2026-11-25' },
      'End the comparison by 24 Nov 2026 so the periods do not overlap.',
    ],
  ] as const;
  for (const [dates, message] of refusals) {
    await expect(read(dates)).rejects.toMatchObject({ code: 'invalid_input', message });
  }
});

test('until Google lists the pages of the last days, a history ends before them, unless a day is chosen', async () => {
  const { call, service } = await startWorld();
  const site = { slug: 'late', kind: 'trade', clicks: 40, pages: { '/': 0.6, '/menu': 0.4 } } as const;
  const changes = [{ from: '2026-11-28', pages: ['/menu'], times: 0.2 }];
  const collected = { first: '2026-11-01', last: LAST, daysWithoutPages: 2 };
  const siteUid = collectedSite(service.context.stores, { ...site, changes }, collected);
  expect(await call('site.history', { siteUid, days: 7 })).toMatchObject({
    searchThrough: LAST,
    current: { endDate: '2026-12-02', searchDays: 7 },
    pages: { currentDays: 7, losses: [{ key: 'https://late.example/menu' }] },
  });
  const chosen = await call('site.history', { siteUid, days: 7, endDate: LAST });
  expect(chosen).toMatchObject({ current: { endDate: LAST }, pages: { currentDays: 5, losses: [] } });
});

test('where searches stopped coming in, the latest days are those with visits, or today', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  const stale = searchedSite(stores, 'north', { last: '2026-11-20', count: 7, day: () => ({ clicks: 1 }) });
  const endOf = async (siteUid: string) => (await call('site.history', { siteUid })).current.endDate;
  expect([await endOf(stale), await endOf(siteIn(stores.workspace, sydney))]).toEqual([
    '2026-11-20',
    '2026-12-08',
  ]);
  const propertyId = 'properties/7';
  await call('sites.update', { siteUid: stale, ga4PropertyId: '7' });
  upsertGa4Daily(stores.workspace, {
    siteUid: stale,
    propertyId,
    gbpSessionsStatus: 'not_configured',
    rows: [visits('2026-12-06', 3)],
  });
  const { current, caveats } = await call('site.history', { siteUid: stale });
  expect(current.endDate).toBe('2026-12-06');
  expect(caveats).toContain('No Search Console figures have come in since 20 Nov 2026.');
});
