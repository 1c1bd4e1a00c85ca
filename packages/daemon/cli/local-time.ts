import { plainDateTime } from '#shared/plain-date.ts';

/** An instant in words, by the clock of whoever sits at this computer. */
export function localTime(instant: string): string {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return plainDateTime(instant, { timeZone }) ?? instant;
}
