import { isIsoDate } from './calendar-day.ts';
import { MONTHS } from './plain-date.ts';

/** The day in a date as Australians and their programs write it, with or without a time; null for anything else. */
export function writtenDay(text: string): string | null {
  const [, y, m, d] = /^(\d{4})-(\d\d)-(\d\d)(?:[T\s].*)?$/.exec(text) ?? [];
  if (y) return real(y, m!, d!);
  const [, day, month, year] =
    /^(\d{1,2})[\s/.-]+(\d{1,2}|[a-z]{3,9})[\s/.,-]+(\d{4}|\d\d)(?:[,\s].*)?$/i.exec(text) ?? [];
  if (!day) return null;
  const named = MONTHS.findIndex((name) => month!.toLowerCase().startsWith(name.toLowerCase())) + 1;
  return real(year!.length === 2 ? `20${year}` : year!, named === 0 ? month! : String(named), day);
}

function real(year: string, month: string, day: string): string | null {
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return isIsoDate(date) ? date : null;
}
