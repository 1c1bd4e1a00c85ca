/*
 * Checks the two ways to end a snooze against a fixed moment and time zone, so the result does not
 * depend on the computer that runs it.
 */
import { expect, test, vi } from 'vitest';
import { snoozeForDays, snoozeUntilDay } from './snooze.ts';

test("a snooze ends after whole days, or at midnight on the owner's clock", () => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  // This is 22:00 on 3 October in Sydney. Midnight of the 5th is then at UTC+11, hence 13:00 UTC
  // on the 4th.
  const now = new Date('2026-10-03T12:00:00Z');
  expect(snoozeForDays(7, now)).toBe('2026-10-10T12:00:00.000Z');
  // The clocks went forward in between.
  expect(snoozeUntilDay('2026-10-05', now)).toBe('2026-10-04T13:00:00.000Z');
  for (const day of ['2026-10-03', '2026-10-5', '']) expect(snoozeUntilDay(day, now), day).toBeNull();
  vi.unstubAllEnvs();
});
