import { formatInt } from '#shared/plain-number.ts';
import type { StatusTone } from '../pieces/status-badge.tsx';

export { formatInt, plural } from '#shared/plain-number.ts';

/** Stands for an unknown value wherever only text can stand. */
export const UNKNOWN = '—';

export interface Change {
  text: string;
  tone: StatusTone;
}

export function nullText<Value>(
  value: Value | null | undefined,
  format: (value: Value) => string = String,
): string {
  return value === null || value === undefined ? UNKNOWN : format(value);
}

/** An average search position */
export function formatPosition(value: number): string {
  return value.toFixed(1);
}

/** Search positions as a band, such as "positions 1-3" */
export function positionBandLabel(best: number | null, worst: number | null): string | null {
  if (best === null || worst === null) return null;
  return best === worst ? `position ${best}` : `positions ${best}-${worst}`;
}

/** How a figure changed between two periods; up to 2 % either way counts as steady. */
export function formatDeltaPct(current: number | null, previous: number | null): Change | null {
  if (current === null || previous === null) return null;
  if (previous === 0) {
    return current === 0 ? { text: '0.0%', tone: 'neutral' } : { text: 'From 0', tone: 'pass' };
  }
  const change = ((current - previous) / previous) * 100;
  const text = `${change > 0 ? '+' : ''}${change.toFixed(1)}%`;
  return { text, tone: change > 2 ? 'pass' : change < -2 ? 'fail' : 'neutral' };
}

/** Additional clicks a month: "+4 to 9" */
export function formatClickRange({ low, high }: { low: number; high: number }): string {
  const [from, to] = [formatInt(low), formatInt(high)];
  return from === to ? `+${from}` : `+${from} to ${to}`;
}
