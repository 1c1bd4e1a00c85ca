/*
 * Words the chart's dates: a range for a whole period, or one day with its clicks.
 */
import { addDays } from '#shared/calendar-day.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { plural } from '../../../components/format/figures.ts';

/** "22 Nov – 19 Dec 2026". Both years, where they differ. */
export function periodDates(end: string, days: number): string {
  // Both ends count, hence the 1: 28 days up to 19 Dec begin on 22 Nov.
  const first = addDays(end, 1 - days);
  const [from, to] = [formatCalendarDate(first), formatCalendarDate(end)];
  const isSameYear = first.slice(0, 4) === end.slice(0, 4);
  // Cuts five characters, a space and the year, so the formatted date has to end in these.
  return `${isSameYear ? from.slice(0, -' 2026'.length) : from} – ${to}`;
}

/** "6 Dec 2026 · 287 clicks" */
export function dayCaption(day: string, clicks: number): string {
  return `${formatCalendarDate(day)} · ${plural(clicks, 'click')}`;
}
