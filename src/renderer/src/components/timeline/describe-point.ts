/*
 * Puts a point into one sentence and formats the signed differences between two values. A missing
 * value reads as unknown, and a change is given only when both sides are known, so a gap isn't
 * taken for zero.
 */
import { formatDay } from '#shared/timeline/day-numbers.ts';
import type { Known } from '#shared/timeline/known-values.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { formatInt, formatPosition } from '../format/figures.ts';
import type { ShownSeries } from './chart-series.ts';

/** Reads a day or a week aloud, beside another one when it is compared. */
export function describePoint(
  point: TimelinePoint,
  { mainKey, mainLabel, showMain, showSessions }: ShownSeries,
  prior?: TimelinePoint | undefined,
): string {
  const date =
    point.span === 1 ? formatDay(point.end) : `Week ${formatDay(point.start)} to ${formatDay(point.end)}`;
  const figure = (key: 'clicks' | 'impressions' | 'ga4Sessions') => {
    const value = point[key];
    if (value === null) return 'unknown';
    const before = prior?.[key] ?? null;
    return `${formatInt(value)}${before === null ? '' : `, change ${difference(value, before)}`}`;
  };
  const parts = [
    ...(showMain ? [`${mainLabel.toLowerCase()} ${figure(mainKey)}`] : []),
    ...(showSessions ? [`GA4 organic sessions ${figure('ga4Sessions')}`] : []),
  ];
  return `${date}: ${parts.join(', ')}.`;
}

/** A signed change: "+20", "-0.3" */
export function difference(value: number, reference: number, decimals = 0): string {
  // Rounding comes before the sign is chosen, so 0.04 at one decimal gives 0 without a plus.
  // Adding 0 turns the negative zero that -0.04 rounds to into a plain 0.
  const change = Number((value - reference).toFixed(decimals)) + 0;
  return `${change > 0 ? '+' : ''}${decimals === 0 ? formatInt(change) : formatPosition(change)}`;
}

/** Null where there is nothing to compare. */
export function pointDelta(value: Known, prior: Known | undefined, decimals = 0): string | null {
  return value === null || prior === null || prior === undefined ? null : difference(value, prior, decimals);
}
