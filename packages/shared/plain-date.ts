/** Dates as people read them: "8 Dec 2026", "8 Dec 2026, 1:05 am". Unknown in, null out. */

export const LOCALE = 'en-AU';

/** Three letters throughout, where the locale itself has "Sept". */
export const MONTHS = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'May',
  'Jun',
  'Jul',
  'Aug',
  'Sep',
  'Oct',
  'Nov',
  'Dec',
] as const;

export interface CalendarParts {
  y: number;
  m: number;
  d: number;
}

export interface PlainDateOptions {
  timeZone?: string | null | undefined;
  /** False leaves the year out. */
  year?: boolean | undefined;
}

type ZonedParts = CalendarParts & { hour: number; minute: number };

/** A formatter costs far more to build than to use. */
const formatters = new Map<string, Intl.DateTimeFormat>();

/** The name itself when the time-zone database knows it. */
export function validZone(timeZone: string | null | undefined): string | undefined {
  return timeZone && formatterFor(timeZone) ? timeZone : undefined;
}

/** The calendar day of a value: a day as written, an instant as its zone has it, or UTC without a good zone. */
export function dayParts(value: string, timeZone?: string | null): CalendarParts | null {
  const day = /^(\d{4})-(\d\d)-(\d\d)$/.exec(value);
  if (!day) {
    const instant = zonedParts(value, timeZone);
    return instant && { y: instant.y, m: instant.m, d: instant.d };
  }
  const [y, m, d] = day.slice(1).map(Number) as [number, number, number];
  return m >= 1 && m <= 12 && d >= 1 && d <= 31 ? { y, m, d } : null;
}

export function plainDate(value: string | null | undefined, opts: PlainDateOptions = {}): string | null {
  const parts = value ? dayParts(value, opts.timeZone) : null;
  return parts && inWords(parts, opts.year);
}

/** An instant with its time; a calendar day never gets one. */
export function plainDateTime(value: string | null | undefined, opts: PlainDateOptions = {}): string | null {
  const parts = value ? zonedParts(value, opts.timeZone) : null;
  return parts ? `${inWords(parts)}, ${plainTime(value, opts)}` : plainDate(value, opts);
}

/** The time of an instant alone: "1:05 am" */
export function plainTime(
  value: string | null | undefined,
  { timeZone }: Pick<PlainDateOptions, 'timeZone'> = {},
): string | null {
  const parts = value ? zonedParts(value, timeZone) : null;
  if (!parts) return null;
  const time = `${parts.hour % 12 || 12}:${String(parts.minute).padStart(2, '0')}`;
  const zone = (validZone(timeZone) ?? 'UTC') === 'UTC' ? ' UTC' : '';
  return `${time} ${parts.hour < 12 ? 'am' : 'pm'}${zone}`;
}

function inWords({ y, m, d }: CalendarParts, year = true): string {
  return `${d} ${MONTHS[m - 1]}${year ? ` ${y}` : ''}`;
}

/** The parts of an ISO 8601 instant in a zone, or null for any other text: without an offset it is no instant. */
function zonedParts(value: string, timeZone: string | null | undefined): ZonedParts | null {
  const time = /^\d{4}-\d\d-\d\dT.*(Z|[+-]\d\d:\d\d)$/.test(value) ? Date.parse(value) : Number.NaN;
  if (Number.isNaN(time)) return null;
  const formatter = (timeZone && formatterFor(timeZone)) || formatterFor('UTC')!;
  const parts = Object.fromEntries(
    formatter.formatToParts(time).map((part) => [part.type, Number(part.value)]),
  );
  return { y: parts.year!, m: parts.month!, d: parts.day!, hour: parts.hour!, minute: parts.minute! };
}

/** Null for a zone that the time-zone database does not know. */
function formatterFor(timeZone: string): Intl.DateTimeFormat | null {
  const known = formatters.get(timeZone);
  if (known) return known;
  try {
    const formatter = new Intl.DateTimeFormat(LOCALE, {
      timeZone,
      calendar: 'gregory',
      numberingSystem: 'latn',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      hourCycle: 'h23',
    });
    formatters.set(timeZone, formatter);
    return formatter;
  } catch {
    return null;
  }
}
