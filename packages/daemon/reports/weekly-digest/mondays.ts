import type { WeeklyDigestState } from '#engine/reports/weekly-digest-state.ts';
import { addDays } from '#shared/calendar-day.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';

const HOUR = '08:00';

/** The latest Monday on which it has been eight in the morning on this computer's clock. */
export function latestMonday(now: Date): string {
  const there = Temporal.Instant.fromEpochMilliseconds(now.getTime()).toZonedDateTimeISO(workspaceTimeZone());
  const today = there.toPlainDate();
  const monday = today.subtract({ days: today.dayOfWeek - 1 }).toString();
  return momentOf(monday) <= now ? monday : addDays(monday, -7);
}

export function nextMonday(now: Date): string {
  return addDays(latestMonday(now), 7);
}

/** When the report of that Monday is due. */
export function momentOf(monday: string): Date {
  const there = Temporal.PlainDate.from(monday).toZonedDateTime({
    timeZone: workspaceTimeZone(),
    plainTime: HOUR,
  });
  return new Date(there.epochMilliseconds);
}

/** The Monday whose report is still to be made, or null. Those of earlier weeks are let go. */
export function owedMonday({ firstMonday, last }: WeeklyDigestState, now: Date): string | null {
  const monday = latestMonday(now);
  if (firstMonday === null || monday < firstMonday) return null;
  // In another time zone an earlier Monday can be the latest once more. One beyond the next is of a clock set right since.
  const isMade = last !== null && last.monday >= monday && last.monday <= addDays(monday, 7);
  return isMade ? null : monday;
}
