/*
 * Checks the 28-day traffic totals of a site when one week in the middle lacks some or all of its
 * figures. A total is given only if all 28 days have a number, and each of the two figures is
 * judged by itself.
 */
import { expect, test } from 'vitest';
import { datesBetween } from '#shared/calendar-day.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { type Ga4DayInput, upsertGa4Daily } from './ga4-daily.ts';
import { listGa4Periods } from './portfolio-figures.ts';

const UNKNOWN = { organicSessions: null, keyEventsRaw: null };

// In full, 28 days of 3 organic sessions make 84, and of 1 key event 28. With key events missing
// for a week only 21 days count, so that total is null while the sessions stay 84.
test.each<[string, Partial<Ga4DayInput>, { organic_sessions: number | null; key_events: number | null }]>([
  ['counted', {}, { organic_sessions: 84, key_events: 28 }],
  ['not reported', { reported: false }, { organic_sessions: null, key_events: null }],
  ['withheld', UNKNOWN, { organic_sessions: null, key_events: null }],
  ['counted in part', { keyEventsRaw: null }, { organic_sessions: 84, key_events: null }],
])('28 days of traffic with a week that was %s', (_week, change, expected) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { ga4_property_id: 'properties/1' });
  const counts = { reported: true, sessions: 9, engagedSessions: 5, keyEventsRaw: 1, organicSessions: 3 };
  const ofAi = { aiAssistantSessions: 0, aiAssistantChannelSessions: 0, aiAssistantSourceSessions: 0 };
  upsertGa4Daily(workspace, {
    siteUid,
    propertyId: 'properties/1',
    gbpSessionsStatus: 'not_configured',
    rows: datesBetween('2026-11-09', '2026-12-06').map((date, at) => {
      const day = { date, ...counts, ...ofAi, gbpSessions: null };
      // Days 7 to 13 are 16 to 22 November, so the newest day remains complete and the period
      // still ends on 6 December.
      return { ...day, ...(at >= 7 && at < 14 && change) } as Ga4DayInput;
    }),
  });
  expect(listGa4Periods(workspace, '2026-12-01')).toEqual([{ site_uid: siteUid, ...expected }]);
});
