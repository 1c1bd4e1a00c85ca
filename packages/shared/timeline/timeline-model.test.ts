import { expect, test } from 'vitest';
import { addDays, datesBetween } from '../calendar-day.ts';
import type { TimelineRow } from './clicks-metric.ts';
import { describeTimeline } from './describe-timeline.ts';
import { buildTimelineModel, type TimelineOptions } from './timeline-model.ts';

const UNKNOWN = {
  gscClicks: null,
  gscNonBrandClicks: null,
  gscImpressions: null,
  gscPosition: null,
  ga4OrganicSessions: null,
};

function row(date: string, figures: Partial<TimelineRow> = {}): TimelineRow {
  return { date, ...UNKNOWN, ...figures };
}

const rowsTo = (last: string, count: number, figures: Partial<TimelineRow> = { gscClicks: 1 }) =>
  datesBetween(addDays(last, 1 - count), last).map((date) => row(date, figures));

test('days without a row stay unknown, and a day without clicks had none beside the brand either', () => {
  const { daily, metric } = buildTimelineModel([
    row('2026-12-04', { gscClicks: 12 }),
    row('2026-12-01', { gscClicks: 5, gscNonBrandClicks: 3, gscPosition: 2 }),
    row('2026-12-03', { gscClicks: 0 }),
  ]);
  expect(metric).toBe('non_brand');
  expect(daily.map(({ end, clicks }) => [end, clicks])).toEqual([
    ['2026-12-01', 3],
    ['2026-12-02', null],
    ['2026-12-03', 0],
    ['2026-12-04', null],
  ]);
  expect(daily[0]).toMatchObject({ positionMethod: 'daily', clicksKnownDays: 1 });
  const onlyPositions = buildTimelineModel([row('2026-12-01', { gscPosition: 4 })]);
  expect(onlyPositions).toMatchObject({ isEmpty: true, metric: 'total' });
});

test('weeks end on the last final day, and one with an unknown day has no total', () => {
  expect(buildTimelineModel(rowsTo('2026-12-06', 120)).grain).toBe('daily');
  const rows = rowsTo('2026-12-06', 159, { gscClicks: 2, gscImpressions: 10, gscPosition: 3 });
  const without = rows.findIndex(({ date }) => date === '2026-11-22');
  rows[without] = row('2026-11-22', { gscPosition: 10 });
  const { grain, points } = buildTimelineModel(rows, { finalDataDate: '2026-12-03' });
  expect(grain).toBe('weekly');
  expect(points.slice(-4)).toMatchObject([
    {
      start: '2026-11-13',
      end: '2026-11-19',
      clicks: 14,
      position: 3,
      positionMethod: 'impression_weighted',
    },
    { end: '2026-11-26', clicks: null, clicksKnownDays: 6, position: 4, positionMethod: 'mean' },
    { end: '2026-12-03', clicks: 14 },
    { end: '2026-12-10', clicks: null, clicksKnownDays: 3, positionKnownDays: 3 },
  ]);
  expect(points[0]).toMatchObject({ clicks: null });
});

test.each<[TimelineOptions, string, string | null]>([
  [{ finalDataDate: '2026-12-04', asOfDate: '2026-12-08' }, '2026-12-08', '2026-12-05'],
  [{ finalDataDate: '2026-12-04', asOfDate: '2026-12-30' }, '2026-12-20', '2026-12-05'],
  [{ asOfDate: '2026-12-08' }, '2026-12-06', null],
  [{ finalDataDate: '2026-12-06', asOfDate: '2026-12-06' }, '2026-12-06', null],
  [{ finalDataDate: '2026-10-01' }, '2026-12-06', '2026-11-30'],
])('with %o the axis ends on %s and the days without final figures begin on %s', (options, end, from) => {
  const { domainEnd, lag } = buildTimelineModel(rowsTo('2026-12-06', 7), options);
  expect([domainEnd, lag?.from ?? null]).toEqual([end, from]);
});

test('a timeline reads as sentences', () => {
  const rows = [3, 12, null, 12, 9, 5, 0].map((gscClicks, index) =>
    row(addDays('2026-12-03', index), { gscClicks }),
  );
  expect(describeTimeline(buildTimelineModel(rows, { finalDataDate: '2026-12-08' }))).toBe(
    'Clicks per day from 3 Dec 2026 to 9 Dec 2026: 41 in total over 6 known days, 1 day unknown. ' +
      'Highest 12 on 4 Dec 2026; latest 0 on 9 Dec 2026. ' +
      'No final Search Console data collected after 8 Dec 2026.',
  );
  const weekly = { weeklyThresholdDays: 7 };
  expect(describeTimeline(buildTimelineModel(rowsTo('2026-12-06', 9), weekly), 'Visits')).toBe(
    'Visits per week (7-day totals) from 23 Nov 2026 to 6 Dec 2026: 1 complete week, 1 with a missing day left out. ' +
      'Highest 7 in the week ending 6 Dec 2026; latest 7 in the week ending 6 Dec 2026.',
  );
  expect(describeTimeline(buildTimelineModel([]))).toBe('Clicks: no data for this range.');
});
