import { LOCALE } from './plain-date.ts';

/** "2026-11" as "November 2026". What is no month stays as it is. */
export function monthInWords(month: string): string {
  const first = new Date(`${month}-01T00:00:00Z`);
  if (Number.isNaN(first.getTime())) return month;
  return first.toLocaleDateString(LOCALE, { month: 'long', year: 'numeric', timeZone: 'UTC' });
}
