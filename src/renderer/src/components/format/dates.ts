import { ISO_DATE } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { plainDuration } from '#shared/plain-age.ts';
import { LOCALE, MONTHS } from '#shared/plain-date.ts';
import { formatDay } from '#shared/timeline/day-numbers.ts';
import { UNKNOWN } from './figures.ts';

/** The same moment on two clocks, and the name of the second one's zone */
export interface Clock {
  utc: string;
  local: string;
  zone: string;
}

interface TimestampOptions {
  /** With seconds, and without the date. */
  timeOnly?: boolean;
  /** The computer's own zone when absent. */
  timeZone?: string;
}

/** An instant, "9 Dec 2026, 2:05 pm AWST". Calendar days go through `formatCalendarDate`: they have no time. */
export function formatTimestamp(iso: string | null | undefined, options: TimestampOptions = {}): string {
  const parts = iso && /^\d{4}-\d\d-\d\d/.test(iso) ? zonedParts(new Date(iso), options.timeZone) : null;
  if (!parts) return UNKNOWN;
  const { year, month, day, hour, minute, second, dayPeriod, timeZoneName } = parts;
  const end = `${dayPeriod?.toLowerCase()} ${timeZoneName}`;
  if (options.timeOnly) return `${hour}:${minute}:${second} ${end}`;
  return `${Number(day)} ${MONTHS[Number(month) - 1]} ${year}, ${hour}:${minute} ${end}`;
}

/** When a figure was observed: on a calendar day, or at an instant. */
export function formatObservedAt(value: string | null | undefined): string {
  return value && ISO_DATE.test(value) ? formatCalendarDate(value) : formatTimestamp(value);
}

/** A day as written, "22 Nov 2026": no time zone ever shifts it. */
export function formatCalendarDate(date: string | null | undefined): string {
  return date && ISO_DATE.test(date) ? formatDay(date) : UNKNOWN;
}

export function formatGscDate(date: string | null | undefined): string {
  const day = formatCalendarDate(date);
  return day === UNKNOWN ? day : `${day} (Search Console day, Pacific time)`;
}

/** The day on the computer's own clock, as date fields take it: "2026-12-08" */
export function localCalendarDay(now = new Date()): string {
  const twoDigits = (part: number) => String(part).padStart(2, '0');
  return `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`;
}

/** Whole days from now, a begun one included; 0 once the moment has passed. */
export function daysUntil(date: string | null | undefined): number | null {
  const time = date ? Date.parse(date) : Number.NaN;
  return Number.isNaN(time) ? null : Math.max(0, Math.ceil((time - Date.now()) / DAY_MS));
}

/** How old a figure is: "7:40 am, 32 minutes ago". From another day it has its date instead. */
export function formatAge(since: Date, now = new Date()): string {
  if (localCalendarDay(since) !== localCalendarDay(now)) return formatTimestamp(since.toISOString());
  const { hour, minute, dayPeriod } = zonedParts(since, undefined)!;
  const age = plainDuration(now.getTime() - since.getTime());
  return `${hour}:${minute} ${dayPeriod?.toLowerCase()}, ${age ? `${age} ago` : 'just now'}`;
}

export function formatTimeClock(zone?: string): Clock {
  const now = new Date();
  const utc = now.toISOString().slice(11, 16);
  const local = zonedParts(now, zone, 'h23');
  if (!local) return { utc, local: utc, zone: 'UTC' };
  return { utc, local: `${local.hour}:${local.minute}`, zone: local.timeZoneName ?? zone ?? '' };
}

/** A moment on this computer's clock as the locale writes it, but with months of three letters like everywhere else. */
export function formatLocal(instant: string, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(instant);
  return new Intl.DateTimeFormat(LOCALE, options)
    .formatToParts(date)
    .map(({ type, value }) => (type === 'month' ? MONTHS[date.getMonth()] : value))
    .join('');
}

type ZonedParts = Partial<Record<Intl.DateTimeFormatPartTypes, string>>;

/** Null for a time that is none, and for a zone that the platform doesn't know. */
function zonedParts(
  date: Date,
  timeZone: string | undefined,
  hourCycle: 'h12' | 'h23' = 'h12',
): ZonedParts | null {
  try {
    const parts = new Intl.DateTimeFormat(LOCALE, {
      ...(timeZone && { timeZone }),
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: hourCycle === 'h12' ? 'numeric' : '2-digit',
      minute: '2-digit',
      second: '2-digit',
      hourCycle,
      timeZoneName: 'short',
    }).formatToParts(date);
    return Object.fromEntries(parts.map(({ type, value }) => [type, value]));
  } catch {
    return null;
  }
}
