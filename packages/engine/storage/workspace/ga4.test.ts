/*
 * Follows GA4 days from storing to the figures derived from them: single rows, sums over a range
 * and organic breakdowns. The tests collect days through `collect`, often the same date twice, and
 * check what the later write changes. Breakdowns are stored after their days, because each is
 * compared with the total its day has at that moment.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { startCollectionRun } from './collection-runs.ts';
import {
  type Ga4DailyInput,
  type Ga4DayInput,
  latestGa4Date,
  latestReportedGa4Date,
  listGa4Daily,
  upsertGa4Daily,
} from './ga4-daily.ts';
import { ga4OrganicBreakdown, latestGa4OrganicDate, replaceGa4Organic } from './ga4-organic.ts';
import { enumerateIsoDates, summariseGa4Range } from './ga4-range.ts';
import type { WorkspaceStore } from './workspace-store.ts';

const PROPERTY = 'properties/1';

/**
 * The sessions of 10.5 and engaged sessions of -2 are stored as 11 and 0, so expected rows differ
 * from what is passed in here.
 */
function day(date: string, organicSessions: number, gbpSessions: number | null = null): Ga4DayInput {
  return {
    date,
    reported: true,
    sessions: 10.5,
    engagedSessions: -2,
    keyEventsRaw: 1,
    organicSessions,
    aiAssistantSessions: 0,
    aiAssistantChannelSessions: 0,
    aiAssistantSourceSessions: 0,
    gbpSessions,
  };
}

/**
 * `more` is spread last, so it can override the status `measured`.
 */
function collect(
  store: WorkspaceStore,
  siteUid: string,
  rows: Ga4DayInput[],
  more: Partial<Ga4DailyInput> = {},
): void {
  upsertGa4Daily(store, { siteUid, propertyId: PROPERTY, gbpSessionsStatus: 'measured', rows, ...more });
}

test('a day that GA4 did not report has no counts, and one collected again keeps its run', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const run = startCollectionRun(store, { siteUid: site, runKind: 'daily_free' });
  // The cast lets an unreported day carry counts, which the type forbids, to show that the write
  // drops them.
  const unreported = { ...day('2026-12-02', 5), reported: false } as Ga4DayInput;
  collect(store, site, [day('2026-12-01', 5, 2), unreported], {
    runId: run.id,
    collectedAt: '2026-12-03T00:00:00Z',
  });
  expect(listGa4Daily(store, site, { propertyId: PROPERTY })).toEqual([
    expect.objectContaining({ reported: 1, sessions: 11, engaged_sessions: 0, gbp_sessions: 2 }),
    expect.objectContaining({ reported: 0, sessions: null, organic_sessions: null, gbp_sessions: null }),
  ]);
  expect(latestGa4Date(store, site, PROPERTY)).toBe('2026-12-02');
  expect(latestReportedGa4Date(store, site, PROPERTY, '2026-12-31')).toBe('2026-12-01');
  expect(latestReportedGa4Date(store, site, PROPERTY, '2026-11-30')).toBeNull();

  // Neither run nor time is given: the run stays, the time becomes the current one, and the count
  // of 2 is lost because the status is no longer `measured`.
  collect(store, site, [day('2026-12-01', 5, 2)], { gbpSessionsStatus: 'no_tagged_traffic' });
  const [again] = listGa4Daily(store, site, { propertyId: PROPERTY, endDate: '2026-12-01' });
  expect(again).toMatchObject({ gbp_sessions: null, run_id: run.id });
  expect(again?.collected_at).not.toBe('2026-12-03T00:00:00Z');
});

test('a day collected again takes every count anew', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const date = '2026-12-01';
  // Three states of one date. The last has a different number in each count, so two columns mixed
  // up in the SQL would show.
  const rows: Ga4DayInput[] = [
    day(date, 9, 9),
    { date, reported: false },
    {
      date,
      reported: true,
      sessions: 1,
      engagedSessions: 2,
      keyEventsRaw: 3,
      organicSessions: 4,
      aiAssistantSessions: 5,
      aiAssistantChannelSessions: 6,
      aiAssistantSourceSessions: 7,
      gbpSessions: 8,
    },
  ];
  for (const row of rows) collect(store, site, [row]);
  expect(listGa4Daily(store, site, { propertyId: PROPERTY })).toMatchObject([
    {
      reported: 1,
      sessions: 1,
      engaged_sessions: 2,
      key_events_raw: 3,
      organic_sessions: 4,
      ai_assistant_sessions: 5,
      ai_assistant_channel_sessions: 6,
      ai_assistant_source_sessions: 7,
      gbp_sessions: 8,
    },
  ]);
});

test('sums need every day of the range collected and one reported', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const sum = (start: string, end: string) => summariseGa4Range(store, site, PROPERTY, start, end);
  collect(store, site, [day('2026-12-01', 5, 1)], { gbpSessionsStatus: 'not_configured' });
  collect(store, site, [
    day('2026-12-02', 7, 3),
    { date: '2026-12-03', reported: false },
    day('2026-12-04', 1, 4),
  ]);

  // 5 + 7 + 1 = 13, the unreported day adding nothing. The Business Profile sum is null because
  // the 1st wasn't measured, while the status shown is that of the last day.
  expect(sum('2026-12-01', '2026-12-04')).toMatchObject({
    daysInRange: 4,
    daysUnreported: 1,
    complete: true,
    organicSessions: 13,
    gbpSessions: null,
    gbpSessionsStatus: 'measured',
  });
  // Without the 1st each day is measured, so 3 + 4 = 7 is given.
  expect(sum('2026-12-02', '2026-12-04')).toMatchObject({ organicSessions: 8, gbpSessions: 7 });
  // Collected in full, yet with no reported day there is nothing to add up, and the sums are null
  // rather than 0.
  expect(sum('2026-12-03', '2026-12-03')).toMatchObject({
    complete: true,
    sessions: null,
    gbpSessions: null,
  });
  // Four of five days are stored, so the sums are withheld.
  expect(sum('2026-12-01', '2026-12-05')).toMatchObject({
    daysCollected: 4,
    complete: false,
    sessions: null,
  });
  expect(sum('soon', '2026-12-05')).toMatchObject({ daysInRange: 0, complete: false, sessions: null });
});

test('a breakdown counts only while it adds up to its day', () => {
  const store = workspaceStore();
  const site = siteIn(store);
  const item = (key: string, sessions: number) => ({ key, sessions, engagedSessions: 1 });
  const read = (limit = 10) =>
    ga4OrganicBreakdown(store, site, PROPERTY, 'landingPage', '2026-12-01', '2026-12-31', limit);
  const earlier = { collectedAt: '2026-12-05T00:00:00Z' };
  collect(
    store,
    site,
    [day('2026-12-01', 5), day('2026-12-02', 4), { date: '2026-12-03', reported: false }],
    earlier,
  );
  // The 1st adds up to its 5. The 2nd gives 1 + 2 = 3 against 4, so it is marked truncated and its
  // items aren't stored. The 3rd is unreported and gets no row.
  const days = [
    { date: '2026-12-01', truncated: false, rows: [item('/b', 2), item('/a', 3)] },
    { date: '2026-12-02', truncated: false, rows: [item('/b', 1), item('/c', 2)] },
    { date: '2026-12-03', truncated: false, rows: [] },
  ];
  replaceGa4Organic(store, site, PROPERTY, 'landingPage', days);
  replaceGa4Organic(store, site, PROPERTY, 'sessionSource', days.slice(0, 1));
  expect(read()).toEqual({
    knownDays: 1,
    truncatedDays: 1,
    olderDays: 0,
    rows: [item('/a', 3), item('/b', 2)],
  });
  // A truncated day still counts as the latest broken-down one; the unreported 3rd doesn't.
  expect(latestGa4OrganicDate(store, site, PROPERTY, 'landingPage')).toBe('2026-12-02');
  expect(latestGa4OrganicDate(store, site, PROPERTY, 'sessionSource')).toBe('2026-12-01');

  replaceGa4Organic(store, site, PROPERTY, 'landingPage', [
    { date: '2026-12-02', truncated: false, rows: [item('/b', 1), item('/c', 3)] },
  ]);
  // `/b` has 2 + 1 = 3 sessions, so all three pages tie at 3. Ties go by name, and the limit of 2
  // cuts off `/c`.
  expect(read(2)).toMatchObject({
    knownDays: 2,
    rows: [{ key: '/a' }, { key: '/b', sessions: 3, engagedSessions: 2 }],
  });

  // Collecting again changes the time of both days. The 1st still totals 5 and counts as older;
  // the 2nd now totals 6 against a breakdown of 4 and drops out.
  collect(store, site, [day('2026-12-01', 5), day('2026-12-02', 6)]);
  expect(read()).toEqual({
    knownDays: 1,
    truncatedDays: 0,
    olderDays: 1,
    rows: [item('/a', 3), item('/b', 2)],
  });
});

// Covers a leap day, an end before its start, a date that doesn't exist and a day without its
// leading zero. The last three give no days.
test.each([
  ['2028-02-28', '2028-03-01', ['2028-02-28', '2028-02-29', '2028-03-01']],
  ['2026-12-02', '2026-12-01', []],
  ['2026-02-30', '2026-03-05', []],
  ['2026-12-1', '2026-12-05', []],
])('the days from %s to %s', (start, end, days) => {
  expect(enumerateIsoDates(start, end)).toEqual(days);
});

// Both ends included, these twenty years have 7306 days, so the cap decides the length.
test('a range ends after 3700 days', () => {
  expect(enumerateIsoDates('2000-01-01', '2020-01-01')).toHaveLength(3700);
});
