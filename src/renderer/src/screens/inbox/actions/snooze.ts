import { ISO_DATE } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { formatLocal } from '../../../components/format/dates.ts';
import { UNKNOWN } from '../../../components/format/figures.ts';

export const SNOOZE_PRESETS = [
  { label: '1 day', days: 1 },
  { label: '3 days', days: 3 },
  { label: '1 week', days: 7 },
  { label: '2 weeks', days: 14 },
  { label: '30 days', days: 30 },
] as const;

export function snoozeForDays(days: number, now = new Date()): string {
  return new Date(now.getTime() + days * DAY_MS).toISOString();
}

/** The start of a day on this computer's clock. Null while the text is no day yet, or one that has begun. */
export function snoozeUntilDay(day: string, now = new Date()): string | null {
  const [, year, month, date] = ISO_DATE.exec(day) ?? [];
  if (!year) return null;
  const start = new Date(Number(year), Number(month) - 1, Number(date));
  return start > now ? start.toISOString() : null;
}

/** "Tue, 15 Dec, 9:00 am" on this computer's clock */
export function formatWhen(instant: string | null | undefined): string {
  if (!instant || Number.isNaN(Date.parse(instant))) return UNKNOWN;
  return formatLocal(instant, {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    hour: 'numeric',
    minute: '2-digit',
  });
}
