import { isIsoDate } from '../../calendar-day.ts';
import type { Period } from '../../history/periods.ts';
import { formatInt } from '../../plain-number.ts';

/**
 * As Australian English writes them. They stand here since the service and the browser bring different versions of the
 * locale, and both must write the same file.
 */
const MONTHS = 'Jan Feb Mar Apr May June July Aug Sept Oct Nov Dec'.split(' ');
const WEEKDAYS = 'Sun Mon Tue Wed Thu Fri Sat'.split(' ');

const UNKNOWN = '—';

/** "7 Dec 2026" */
export function date(day: string | null): string {
  if (day === null || !isIsoDate(day)) return UNKNOWN;
  const [year, month, ofMonth] = day.split('-').map(Number) as [number, number, number];
  return `${ofMonth} ${MONTHS[month - 1]} ${year}`;
}

export function range({ startDate, endDate }: Period): string {
  return `${date(startDate)} – ${date(endDate)}`;
}

export function weekday(day: string): string {
  return WEEKDAYS[new Date(day).getUTCDay()]!;
}

export function valueText(value: number | null): string {
  return value === null ? UNKNOWN : formatInt(value);
}

export function change(delta: number | null): string {
  if (delta === null) return 'No comparison';
  if (delta === 0) return 'No change';
  return `${delta > 0 ? '+' : '−'}${formatInt(Math.abs(delta))}`;
}
