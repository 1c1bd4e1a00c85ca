import { expect, test } from 'vitest';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { replaceGa4Organic } from '#engine/storage/workspace/ga4-organic.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { organicTraffic } from './organic-traffic.ts';

const PROPERTY = 'properties/7';

test('visits are summed over known days, and ranked over those whose lists are whole', () => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { ga4_property_id: PROPERTY });
  const read = (days: number) =>
    organicTraffic(workspace, getSite(workspace, siteUid)!, { days, endDate: '2026-12-04' });
  expect(read(7)).toMatchObject({ state: 'unavailable', organicSessions: null });
  upsertGa4Daily(workspace, {
    siteUid,
    propertyId: PROPERTY,
    gbpSessionsStatus: 'not_configured',
    rows: [0, 1, 2].map((ago) => ({
      date: addDays('2026-12-04', -ago),
      reported: true,
      sessions: 20,
      engagedSessions: 9,
      keyEventsRaw: 0,
      organicSessions: 10,
      aiAssistantSessions: null,
      aiAssistantChannelSessions: null,
      aiAssistantSourceSessions: null,
      gbpSessions: null,
    })),
  });
  replaceGa4Organic(workspace, siteUid, PROPERTY, 'sessionSource', [
    { date: '2026-12-04', truncated: false, rows: [{ key: 'google', sessions: 10, engagedSessions: 6 }] },
    { date: '2026-12-03', truncated: true, rows: [{ key: 'bing', sessions: 3, engagedSessions: 1 }] },
  ]);
  expect(read(3)).toMatchObject({
    state: 'complete',
    startDate: '2026-12-02',
    organicSessions: 30,
    sources: { knownDays: 1, truncatedDays: 1, rows: [{ key: 'google', sessions: 10 }] },
    landingPages: { knownDays: 0 },
  });
  expect(read(7)).toMatchObject({ state: 'partial', knownDays: 3, organicSessions: 30 });
  expect(read(7).caveats[0]).toBe('4 days without figures are left out.');
});

test('a measurement ID is no linked property', () => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { ga4_property_id: 'G-7KXW2MNDQ4' });
  const traffic = organicTraffic(workspace, getSite(workspace, siteUid)!, {});
  expect(traffic).toMatchObject({ property: null, state: 'not_linked' });
});
