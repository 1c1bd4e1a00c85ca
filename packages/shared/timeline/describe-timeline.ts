import { formatInt, plural } from '../plain-number.ts';
import { sumOf } from '../sum.ts';
import { clicksMetricLabel } from './clicks-metric.ts';
import { formatDay } from './day-numbers.ts';
import type { TimelineModel } from './timeline-model.ts';
import type { TimelinePoint } from './timeline-points.ts';

type KnownPoint = TimelinePoint & { clicks: number };

/** A timeline in one to three sentences, for those who can't see it. */
export function describeTimeline(model: TimelineModel, label = clicksMetricLabel(model.metric)): string {
  const { points, lag } = model;
  const [first, last] = [points[0], points.at(-1)];
  if (model.isEmpty || !first || !last) return `${label}: no data for this range.`;
  const known = points.filter((point): point is KnownPoint => point.clicks !== null);
  const range =
    model.grain === 'daily'
      ? `${label} per day from ${formatDay(first.end)} to ${formatDay(last.end)}: ${daysInWords(points, known)}.`
      : `${label} per week (7-day totals) from ${formatDay(first.start)} to ${formatDay(last.end)}: ${weeksInWords(points, known)}.`;
  return [
    range,
    ...(known.length > 0 ? [extremes(known)] : []),
    ...(lag ? [`No final Search Console data collected after ${formatDay(lag.finalDataDate)}.`] : []),
  ].join(' ');
}

function daysInWords(points: readonly TimelinePoint[], known: readonly KnownPoint[]): string {
  if (known.length === 0) return 'all days unknown';
  const total = formatInt(sumOf(known, (point) => point.clicks));
  const unknown = points.length - known.length;
  return `${total} in total over ${plural(known.length, 'known day')}${unknown > 0 ? `, ${plural(unknown, 'day')} unknown` : ''}`;
}

function weeksInWords(points: readonly TimelinePoint[], known: readonly KnownPoint[]): string {
  const unknown = points.length - known.length;
  return `${plural(known.length, 'complete week')}${unknown > 0 ? `, ${formatInt(unknown)} with a missing day left out` : ''}`;
}

function extremes(known: readonly KnownPoint[]): string {
  const highest = known.reduce((best, point) => (point.clicks > best.clicks ? point : best));
  const latest = known.at(-1)!;
  return `Highest ${formatInt(highest.clicks)} ${pointWhen(highest)}; latest ${formatInt(latest.clicks)} ${pointWhen(latest)}.`;
}

function pointWhen({ span, end }: TimelinePoint): string {
  return `${span === 1 ? 'on' : 'in the week ending'} ${formatDay(end)}`;
}
