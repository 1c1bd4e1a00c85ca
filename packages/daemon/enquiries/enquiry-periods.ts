/*
 * Turns a request for a month or a number of days into calendar periods, and those into instants
 * for comparing with arrival times. Periods hold plain dates with both ends included, and a time
 * zone matters only once instantsOf converts them. An all-time period has null for both dates,
 * which becomes an endless range.
 */
import type { EnquiryPeriod } from '#shared/daemon-registry/enquiry-summary.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { monthInWords } from '#shared/month-in-words.ts';
import type { Optional } from '#shared/optional.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';

export interface EnquiryPeriods {
  current: EnquiryPeriod;
  previous: EnquiryPeriod;
  lastYear: EnquiryPeriod;
}

type Asked = Optional<{ month: string; days: number }>;

/**
 * The period asked for, the one before it and the same one a year earlier. A month that isn't over is set beside the
 * same days of the others.
 */
export function enquiryPeriods({ month, days }: Asked, today: string, timeZone: string): EnquiryPeriods {
  const now = Temporal.PlainDate.from(today);
  if (days !== undefined && month === undefined) {
    // Both ends count, hence one day less: for 7 days on 20 March, the current period is 14 to 20
    // March and the previous one 7 to 13 March.
    const lastDays = (end: Temporal.PlainDate) =>
      period('days', end.subtract({ days: days - 1 }), end, timeZone);
    return {
      current: lastDays(now),
      previous: lastDays(now.subtract({ days })),
      lastYear: lastDays(now.subtract({ years: 1 })),
    };
  }
  const first = Temporal.PlainDate.from(`${month ?? today.slice(0, 7)}-01`);
  if (Temporal.PlainDate.compare(first, now) > 0) {
    throw new AppError('invalid_input', "This month hasn't begun yet.", { field: 'month' });
  }
  // On its last day a month already counts as over, so on 31 March all of February is compared. On
  // 30 March the day is 30, which Temporal lowers to the last day that February has.
  const isOver = Temporal.PlainDate.compare(lastOf(first), now) <= 0;
  const inMonth = (start: Temporal.PlainDate) =>
    period('month', start, isOver ? lastOf(start) : start.with({ day: now.day }), timeZone);
  return {
    current: inMonth(first),
    previous: inMonth(first.subtract({ months: 1 })),
    lastYear: inMonth(first.subtract({ years: 1 })),
  };
}

export function allTime(timeZone: string): EnquiryPeriod {
  return { kind: 'all', start: null, end: null, timeZone, label: 'All time' };
}

export type CountedDays = Pick<EnquiryPeriod, 'start' | 'end' | 'timeZone'>;

/** From when to when some days go, by the clocks there. The end is the first moment after them. */
export function instantsOf({ start, end, timeZone }: CountedDays): { from: number; to: number } {
  // The start of the day in that zone, so a day on which the clocks change rightly lasts 23 or 25
  // hours.
  const midnight = (day: Temporal.PlainDate) => day.toZonedDateTime(timeZone).epochMilliseconds;
  return {
    from: start === null ? -Infinity : midnight(Temporal.PlainDate.from(start)),
    to: end === null ? Infinity : midnight(Temporal.PlainDate.from(end).add({ days: 1 })),
  };
}

function period(
  kind: 'month' | 'days',
  first: Temporal.PlainDate,
  last: Temporal.PlainDate,
  timeZone: string,
): EnquiryPeriod {
  const [start, end] = [first.toString(), last.toString()];
  const isWholeMonth = kind === 'month' && last.equals(lastOf(first));
  const label = isWholeMonth ? monthInWords(start.slice(0, 7)) : plainDateRange(start, end)!;
  return { kind, start, end, timeZone, label };
}

function lastOf(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.with({ day: day.daysInMonth });
}
