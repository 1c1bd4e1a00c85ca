import { isIsoDate } from './calendar-day.ts';
import { MONTHS } from './plain-date.ts';

const NUMBERS = /^(\d{1,2})(?:st|nd|rd|th)?[\s/.-]+(\d{1,2}|[a-z]{3,9})[\s/.,-]+(\d{4}|\d\d)(?:[,\s].*)?$/i;
const MONTH_NAME_FIRST = /^([a-z]{3,9})\.?\s+(\d{1,2})(?:st|nd|rd|th)?,?\s+(\d{4})(?:[,\s].*)?$/i;
const WEEKDAY = /^(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*[.,\s]+/i;

/**
 * The day in a date as Australians and their programs write it, with or without a time; null for anything else. American
 * programs put the month's number first.
 */
export function writtenDay(text: string, isMonthFirst = false): string | null {
  const [, y, m, d] =
    /^(\d{4})[-/](\d\d)[-/](\d\d)(?:[T\s].*)?$/.exec(text) ?? /^(20\d\d)(\d\d)(\d\d)$/.exec(text) ?? [];
  if (y) return real(y, m!, d!);
  const date = text.replace(WEEKDAY, '');
  const [, first, second, year] = NUMBERS.exec(date) ?? MONTH_NAME_FIRST.exec(date) ?? [];
  if (!first) return null;
  const isSwapped = /^\D/.test(first) || (isMonthFirst && /^\d/.test(second!));
  const [day, month] = isSwapped ? [second!, first] : [first, second!];
  const named = MONTHS.findIndex((name) => month.toLowerCase().startsWith(name.toLowerCase())) + 1;
  return real(year!.length === 2 ? `20${year}` : year!, named === 0 ? month : String(named), day);
}

/** Whether several dates of a list are days only if their month comes first, and none only if it doesn't. */
export function areMonthFirst(dates: readonly string[]): boolean {
  const onlyWith = (isMonthFirst: boolean) =>
    dates.filter((date) => writtenDay(date, isMonthFirst) && !writtenDay(date, !isMonthFirst)).length;
  return onlyWith(true) > 1 && onlyWith(false) === 0;
}

function real(year: string, month: string, day: string): string | null {
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isIsoDate(date) ? date : null;
}
