import { LOCALE } from '../plain-date.ts';
import { plainNumber } from '../plain-number.ts';
import type { HistoryComparison, HistoryDay, HistoryPeriod } from './site-history.ts';

/** The words and figures that everything about a site's history shares. */

/** The day so many days after another one, or before it. */
export { addDays as offsetDay } from '../calendar-day.ts';

/** A reading, by its name in a day and in a period. */
export type HistoryMetricKey = Exclude<keyof HistoryDay, 'date'>;

export interface HistoryMetric {
  key: HistoryMetricKey;
  label: string;
  description: string;
  /** Counts the days that have the reading. A period is whole when that is each of its days. */
  coverage: 'searchDays' | 'organicDays' | 'engagedDays' | 'aiDays';
}

export interface Movement {
  text: string;
  tone: 'up' | 'down' | 'neutral';
}

export const historyMetrics: readonly HistoryMetric[] = [
  {
    key: 'clicks',
    label: 'Google clicks',
    description: 'Clicks from Google Search',
    coverage: 'searchDays',
  },
  {
    key: 'impressions',
    label: 'Impressions',
    description: 'Appearances in Google Search',
    coverage: 'searchDays',
  },
  {
    key: 'ctrPercent',
    label: 'Click rate',
    description: 'Clicks divided by impressions',
    coverage: 'searchDays',
  },
  {
    key: 'position',
    label: 'Avg. position',
    description: 'Average search position, weighted by impressions. Lower is better.',
    coverage: 'searchDays',
  },
  {
    key: 'sessions',
    label: 'Organic visits',
    description: 'Organic sessions from all search engines',
    coverage: 'organicDays',
  },
  {
    key: 'engagedSessions',
    label: 'Engaged',
    description: 'Engaged organic sessions',
    coverage: 'engagedDays',
  },
  {
    key: 'aiSessions',
    label: 'AI visits',
    description: 'Sessions attributed to AI assistants in Analytics',
    coverage: 'aiDays',
  },
];

/** The others come from Google Analytics. */
export function isSearchMetric({ coverage }: Pick<HistoryMetric, 'coverage'>): boolean {
  return coverage === 'searchDays';
}

const dayAndMonth = { day: 'numeric', month: 'short', timeZone: 'UTC' } as const;
const shortDate = new Intl.DateTimeFormat(LOCALE, dayAndMonth);
const longDate = new Intl.DateTimeFormat(LOCALE, { ...dayAndMonth, year: 'numeric' });
/** For changes that two decimals would make nothing of. */
const tinyNumber = new Intl.NumberFormat(LOCALE, { maximumSignificantDigits: 2 });

/** A period in words, with nothing written twice. The locale writes its months: "June", "Sept". */
export function windowLabel({ startDate, endDate }: Pick<HistoryPeriod, 'startDate' | 'endDate'>): string {
  return longDate.formatRange(new Date(startDate), new Date(endDate));
}

/** A day where its year is clear: "22 Nov" */
export function dayLabel(date: string): string {
  return shortDate.format(new Date(date));
}

export function scopeLabel(scope: string): string {
  return scope === 'unfiltered' ? 'All countries' : scope.replace(/^country:/, '').toUpperCase();
}

export function metricValue(row: Pick<HistoryDay, HistoryMetricKey>, key: HistoryMetricKey): number | null {
  const { clicks, impressions } = row;
  // A rate may have been rounded to 0, which one click shows that it wasn't.
  if (key === 'ctrPercent' && row.ctrPercent === 0 && clicks && impressions) {
    return (100 * clicks) / impressions;
  }
  return row[key];
}

export function numberFor(key: HistoryMetricKey, value: number): string {
  if (key === 'ctrPercent') return formatRate(value);
  return plainNumber(key === 'position' ? value : Math.round(value));
}

/** A percentage. A small one is still more than none. */
export function formatRate(percent: number): string {
  return percent > 0 && percent < 0.01 ? '<0.01%' : `${plainNumber(percent)}%`;
}

/** How a metric changed between two whole periods, judged by whether that is good; null when nobody can tell. */
export function movement(
  report: Pick<HistoryComparison, 'days' | 'previous' | 'current'>,
  { key, coverage }: Pick<HistoryMetric, 'key' | 'coverage'>,
): Movement | null {
  const { days, previous, current } = report;
  const [then, now] = [metricValue(previous, key), metricValue(current, key)];
  if (then === null || now === null || previous[coverage] !== days || current[coverage] !== days) return null;
  const change = now - then;
  if (change === 0) return { text: 'No change', tone: 'neutral' };
  const size = Math.abs(change);
  const amount = size < 0.005 ? tinyNumber.format(size) : plainNumber(size);
  const isGain = key === 'position' ? change < 0 : change > 0;
  return {
    text: `${change > 0 ? '+' : '−'}${amount}${key === 'ctrPercent' ? ' pp' : ''}`,
    tone: isGain ? 'up' : 'down',
  };
}
