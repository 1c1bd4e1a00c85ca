import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { replaceGa4Organic } from '#engine/storage/workspace/ga4-organic.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { startWorld } from '#test/world/world.ts';

const LAST = '2026-12-04';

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
    { ga4_property_id: '123', time_zone: 'Australia/Sydney' },
  );
  const day = (date: string, organicSessions: number) => ({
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
  });
  const propertyId = 'properties/123';
  upsertGa4Daily(stores.workspace, {
    siteUid,
    propertyId,
    gbpSessionsStatus: 'not_configured',
    rows: [day('2026-12-02', 8), day('2026-12-03', 0), { date: LAST, reported: false }],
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
