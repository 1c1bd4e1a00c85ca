/*
 * Pins the wording of history figures: changes with sign, unit and tone, rates too small for two
 * decimals, and dates and scopes as the locale writes them. The first test builds both periods
 * from one set of readings and overrides just the metric at hand and its day count.
 */
import { expect, test } from 'vitest';
import {
  dayLabel,
  type HistoryMetricKey,
  historyMetrics,
  metricValue,
  movement,
  numberFor,
  scopeLabel,
  windowLabel,
} from './history-metrics.ts';
import type { SiteHistory } from './site-history.ts';

/**
 * One click in 20,000 impressions is a rate of 0.005%, which the rounded 0 in ctrPercent hides.
 */
const readings = {
  clicks: 1,
  impressions: 20_000,
  ctrPercent: 0,
  position: 3,
  sessions: null,
  engagedSessions: null,
  aiSessions: 0,
};

// Tone follows what is good, so a position going from 4.6 to 4.2 is up. A change of 0.0042 is
// under 0.005, so it keeps two significant digits.
test.each<[HistoryMetricKey, number, number, string | null]>([
  ['clicks', 100, 120, '+20 up'],
  ['ctrPercent', 2.75, 2.5, '−0.25 pp down'],
  ['ctrPercent', 1, 1.0042, '+0.0042 pp up'],
  ['position', 4.6, 4.2, '−0.4 up'],
  ['impressions', 1000, 3500, '+2,500 up'],
  ['sessions', 7, 7, 'No change neutral'],
])('%s from %d to %d reads "%s"', (key, then, now, words) => {
  const metric = historyMetrics.find((each) => each.key === key)!;
  const period = (value: number, days = 28) => ({ ...readings, [key]: value, [metric.coverage]: days });
  const moved = (current: object) =>
    movement({ days: 28, previous: period(then), current } as unknown as SiteHistory, metric);
  const { text, tone } = moved(period(now))!;
  expect(`${text} ${tone}`).toBe(words);
  // With 27 of 28 days read, the current period isn't whole and no movement is told.
  expect(moved(period(now, 27))).toBeNull();
});

test('a rate that was rounded to nothing is still more than none', () => {
  expect(numberFor('ctrPercent', metricValue(readings, 'ctrPercent')!)).toBe('<0.01%');
  expect(metricValue({ ...readings, clicks: 0 }, 'ctrPercent')).toBe(0);
  expect([numberFor('position', 3.456), numberFor('clicks', 1234.6)]).toEqual(['3.46', '1,235']);
});

test('periods and places read as people write them', () => {
  expect(windowLabel({ startDate: '2026-12-01', endDate: '2026-12-01' })).toBe('1 Dec 2026');
  // The range formatter may put special spaces around the dash, so they are evened out first.
  expect(windowLabel({ startDate: '2026-12-01', endDate: '2026-12-28' }).replace(/\s/g, ' ')).toBe(
    '1–28 Dec 2026',
  );
  expect(windowLabel({ startDate: '2026-06-30', endDate: '2026-09-27' }).replace(/\s/g, ' ')).toBe(
    '30 June – 27 Sept 2026',
  );
  expect(['2026-11-22', '2026-09-01'].map(dayLabel)).toEqual(['22 Nov', '1 Sept']);
  expect(['unfiltered', 'country:aus', 'nzl'].map(scopeLabel)).toEqual(['All countries', 'AUS', 'NZL']);
});
