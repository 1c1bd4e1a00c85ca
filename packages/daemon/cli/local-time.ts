import { computerTimeZone } from '#shared/computer-time-zone.ts';
import { plainDateTime } from '#shared/plain-date.ts';

/** An instant in words, by the clock of whoever sits at this computer. */
export function localTime(instant: string): string {
  return plainDateTime(instant, { timeZone: computerTimeZone() }) ?? instant;
}
