/*
 * Puts values into text: short ones for the axis, and full sentences for a day and its
 * counterpart.
 */
import {
  type HistoryMetric,
  type HistoryMetricKey,
  metricValue,
  numberFor,
} from '#shared/history/history-metrics.ts';
import type { HistoryDay, SiteHistory } from '#shared/history/site-history.ts';
import { LOCALE } from '#shared/plain-date.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';

const compact = new Intl.NumberFormat(LOCALE, { notation: 'compact', maximumFractionDigits: 1 });
/**
 * Three digits in all, not after the point: 12.345 becomes 12.3 and 0.04567 becomes 0.0457.
 */
const percentage = new Intl.NumberFormat(LOCALE, { maximumSignificantDigits: 3 });

export function axisLabel(key: HistoryMetricKey, value: number): string {
  return key === 'ctrPercent' ? `${percentage.format(value)}%` : compact.format(value);
}

/** A day and its counterpart, for those who don't see the drawing */
export function dayInWords({ previous, current }: SiteHistory, metric: HistoryMetric, index: number): string {
  // The index must lie within both periods; the exclamation marks only quiet the type check.
  const day = current.daily[index]!;
  const event = current.signals.events.find(({ date }) => date === day.date);
  return `${valueInWords(day, metric)} compared with ${valueInWords(previous.daily[index]!, metric)}${event ? `. ${event.label}` : ''}`;
}

function valueInWords(day: HistoryDay, { key }: HistoryMetric): string {
  // Only null is read as missing, so a zero is told as a number.
  const value = metricValue(day, key);
  return `${formatCalendarDate(day.date)}, ${value === null ? 'no reading' : numberFor(key, value)}`;
}
