import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { type Known, knownRuns } from '#shared/timeline/known-values.ts';
import type { TimelineModel } from '#shared/timeline/timeline-model.ts';
import { formatInt, formatPosition } from '../format/figures.ts';

export type ReplayMetric = 'clicks' | 'impressions' | 'position' | 'ga4Sessions';

/** One measurement on its own vertical scale. */
export interface ReplayRow {
  metric: ReplayMetric;
  label: string;
  /** One a day, from the window's first to its last */
  values: Known[];
  /** Each value's height, as a share of the strip from its top */
  y: Known[];
  path: string;
  /** Known days between unknown ones */
  dots: number[];
  format(value: number): string;
}

export interface ReplayChange {
  text: string;
  tone: 'same' | 'pass' | 'fail';
}

export function rows(model: TimelineModel, days: number, clicksLabel: string): ReplayRow[] {
  const { daily, lag, domainStart } = model;
  const first = dayNumber(domainStart!);
  const byDay = new Map(daily.map((point) => [dayNumber(point.end) - first, point]));
  const firstLagDay = lag ? dayNumber(lag.from) - first : Number.POSITIVE_INFINITY;
  const values = (metric: ReplayMetric) =>
    Array.from({ length: days }, (_, day): Known => {
      const point = byDay.get(day);
      if (!point || (metric !== 'ga4Sessions' && day >= firstLagDay)) return null;
      if (metric !== 'position') return point[metric];
      // Nobody saw the site that day, so it stood nowhere.
      return point.impressions === 0 ? null : point.position || null;
    });
  return [
    ...trace('clicks', clicksLabel, values('clicks')),
    ...trace('impressions', 'Impressions', values('impressions')),
    ...trace('position', 'Avg position', values('position')),
    ...trace('ga4Sessions', 'GA4 organic sessions', values('ga4Sessions')),
  ];
}

/** Nothing at all for a row without a known value. */
export function trace(metric: ReplayMetric, label: string, values: Known[]): ReplayRow[] {
  const known = values.filter((value) => value !== null);
  if (known.length === 0) return [];
  const isPosition = metric === 'position';
  const low = isPosition ? Math.min(...known) : 0;
  const high = Math.max(...known);
  // The best stands at the top: the most of a count, the smallest position.
  const height = (value: number) => {
    if (high === low) return value === 0 ? 88 : 50;
    return 12 + ((isPosition ? value - low : high - value) / (high - low)) * 76;
  };
  const y = values.map((value) => (value === null ? null : height(value)));
  const runs = knownRuns(y);
  return [
    {
      metric,
      label,
      values,
      y,
      path: runs
        .filter((run) => run.length > 1)
        .map((run) => `M${run.map(({ index, value }) => `${index} ${value.toFixed(2)}`).join('L')}`)
        .join(''),
      dots: runs.filter((run) => run.length === 1).map(([only]) => only!.index),
      format: isPosition ? formatPosition : formatInt,
    },
  ];
}

/** Against the same weekday a week earlier. */
export function change({ metric, values, format }: ReplayRow, day: number): ReplayChange | null {
  const now = values[day] ?? null;
  const before = values[day - 7] ?? null;
  if (now === null || before === null) return null;
  const isPosition = metric === 'position';
  const shown = (value: number) => (isPosition ? Number(formatPosition(value)) : value);
  const delta = Number((shown(now) - shown(before)).toFixed(1)) + 0;
  const tone = delta === 0 ? 'same' : delta > 0 === isPosition ? 'fail' : 'pass';
  return { text: `${delta > 0 ? '+' : ''}${format(delta)}`, tone };
}
