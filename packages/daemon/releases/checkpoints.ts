import { getFinalDays } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { type ReleaseRow, releasePages } from '#engine/storage/workspace/releases.ts';
import { addDays, datesBetween, isIsoDate } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import type { SearchProperty } from '../sites/search-property.ts';

/** How many days before a release are compared with as many after it. The day itself counts for neither. */
export const CHECKPOINTS = [7, 14, 28] as const;

/** The days around a release whose figures are final and whole: those of its pages, or of the property. */
export function comparableDays(
  gsc: GscStore,
  { sourceId, filterScope }: SearchProperty,
  release: ReleaseRow,
): Set<string> {
  const { before, after } = periodsAround(release.release_date, CHECKPOINTS.at(-1)!);
  const needed = releaseNamesPages(releasePages(release))
    ? ({ grain: 'page', filterScope: UNFILTERED } as const)
    : ({ grain: 'property_anchor', filterScope } as const);
  const period = { startDate: before.startDate, endDate: after.endDate };
  const whole = getFinalDays(gsc, sourceId, needed, period).filter(({ truncated }) => truncated === 0);
  return new Set(whole.map(({ date }) => date));
}

/** The same number of days on both sides of a release. */
export function periodsAround(day: string, days: number): { before: Period; after: Period } {
  return {
    before: { startDate: addDays(day, -days), endDate: addDays(day, -1) },
    after: { startDate: addDays(day, 1), endDate: addDays(day, days) },
  };
}

/** The checkpoints of a release whose days are all there, shortest first. */
export function completeCheckpoints(
  gsc: GscStore,
  property: SearchProperty,
  release: ReleaseRow,
): (typeof CHECKPOINTS)[number][] {
  const day = release.release_date;
  if (!isIsoDate(day)) return [];
  const known = comparableDays(gsc, property, release);
  return CHECKPOINTS.filter((count) =>
    Object.values(periodsAround(day, count)).every(({ startDate, endDate }) =>
      datesBetween(startDate, endDate).every((date) => known.has(date)),
    ),
  );
}
