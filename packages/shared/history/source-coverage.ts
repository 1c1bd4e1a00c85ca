import { addDays } from '../calendar-day.ts';
import type { SourceCoverage } from './history-diagnosis.ts';
import type { HistoryMetric } from './history-metrics.ts';
import type { HistoryComparison, HistoryDay, HistoryPeriod } from './site-history.ts';

export type HistorySource = 'search' | 'organic' | 'aiTraffic';
export type CountMetric = 'clicks' | 'impressions' | 'sessions' | 'aiSessions';

interface SourceRule {
  property: 'property' | 'ga4Property';
  days: HistoryMetric['coverage'];
  figure: CountMetric;
  through: 'searchThrough' | 'organicThrough';
}

/** The least change that is worth a word, and the least figure that a period needs to be judged by. */
export const floors: Readonly<Record<CountMetric, number>> = {
  clicks: 3,
  impressions: 20,
  sessions: 5,
  aiSessions: 5,
};

const SOURCES: Readonly<Record<HistorySource, SourceRule>> = {
  search: { property: 'property', days: 'searchDays', figure: 'impressions', through: 'searchThrough' },
  organic: { property: 'ga4Property', days: 'organicDays', figure: 'sessions', through: 'organicThrough' },
  aiTraffic: { property: 'ga4Property', days: 'aiDays', figure: 'aiSessions', through: 'organicThrough' },
};

/** Whether a source covers both periods well enough to compare them. Only a complete one does. */
export function coverageFor(report: HistoryComparison, source: HistorySource): SourceCoverage {
  const rule = SOURCES[source];
  const { previous, current } = report;
  if (!report[rule.property]?.trim()) return 'unlinked';
  if (previous[rule.days] === 0 && current[rule.days] === 0) return 'missing';
  const areWhole = [previous, current].every((period) => isWhole(period, report.days, source));
  if (!isWithinData(report, source) || !areWhole) return 'partial';
  const largest = Math.max(previous[rule.figure]!, current[rule.figure]!);
  return largest < floors[rule.figure] ? 'sparse' : 'complete';
}

function isWithinData(report: HistoryComparison, source: HistorySource): boolean {
  const { previous, current, today, searchFrom } = report;
  const through = report[SOURCES[source].through];
  return (
    through !== null &&
    current.endDate <= through &&
    current.endDate <= today &&
    previous.endDate < current.startDate &&
    (source !== 'search' || (searchFrom !== null && previous.startDate >= searchFrom))
  );
}

function isWhole(period: HistoryPeriod, days: number, source: HistorySource): boolean {
  const { days: count, figure } = SOURCES[source];
  const { daily, startDate, endDate } = period;
  const hasFigures = (row: HistoryPeriod | HistoryDay) =>
    row[figure] !== null && (source !== 'search' || isPossible(row));
  return (
    period[count] === days &&
    hasFigures(period) &&
    daily.length === days &&
    daily.at(-1)?.date === endDate &&
    daily.every((day, index) => day.date === addDays(startDate, index) && hasFigures(day))
  );
}

function isPossible({ clicks, impressions }: Pick<HistoryDay, 'clicks' | 'impressions'>): boolean {
  return clicks !== null && impressions !== null && clicks <= impressions;
}
