import {
  completeDates,
  firstEmptyDate,
  getFirstFinalDate,
  nonFinalDates,
  requiredGscPartitions,
} from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import type { SearchTarget } from './search-target.ts';
import type { Choice } from './survey-days.ts';

type Source = Pick<SearchTarget, 'sourceId' | 'filterScope'>;

/** How far back Google keeps figures. */
export const MONTHS_KEPT = 16;
/** A new site starts with two times 28 days, which are compared everywhere. */
const FIRST_DAYS = 56;

/** The first day of some months that end today. Beyond what Google keeps, a day would look like one without searches. */
export function startOfMonths(months: number, now: Date): string {
  const today = Temporal.PlainDate.from(pacificDateOf(now));
  return today
    .subtract({ months: Math.min(months, MONTHS_KEPT) })
    .add({ days: 1 })
    .toString();
}

export function completeDays(gsc: GscStore, { sourceId, filterScope }: Source, start: string, end: string) {
  return completeDates(gsc, sourceId, start, end, requiredGscPartitions(filterScope));
}

/** The days that still have to be collected, latest first, so that what is looked at most comes first. */
export function missingDays(gsc: GscStore, source: Source, start: string, end: string): string[] {
  const complete = completeDays(gsc, source, start, end);
  return datesBetween(start, end)
    .filter((day) => !complete.has(day))
    .toReversed();
}

/**
 * What the daily collection has to look at: new days, gaps since the first one, and days fetched too early. It also
 * compares the last weeks, and whatever is older but was taken for a day without searches.
 */
export function daysDue(gsc: GscStore, source: Source, latest: string, now: Date): ReturnType<Choice> {
  const oldest = startOfMonths(MONTHS_KEPT, now);
  const recent = addDays(latest, 1 - FIRST_DAYS);
  // Once another country counts, what was collected is collected anew.
  const start = [recent, getFirstFinalDate(gsc, source.sourceId) ?? recent].toSorted()[0]!;
  const early = new Set(nonFinalDates(gsc, source.sourceId, latest));
  const missing = missingDays(gsc, source, oldest, latest).filter((day) => day >= start || early.has(day));
  const firstEmpty = firstEmptyDate(gsc, source.sourceId, oldest);
  return { startDate: [recent, missing.at(-1) ?? recent, firstEmpty ?? recent].sort()[0]!, missing };
}
