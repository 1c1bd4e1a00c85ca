import { getFinalDays } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { SearchProperty } from '../../sites/search-property.ts';

const MOST_DAYS_WITHOUT_PAGES = 3;

/** Google names the pages of its latest days later than their totals. Until then, pages are compared up to this day. */
export function lastDayWithPages(gsc: GscStore, { sourceId, dataThrough }: SearchProperty): string | null {
  if (dataThrough === null) return null;
  const latest = { startDate: addDays(dataThrough, -MOST_DAYS_WITHOUT_PAGES), endDate: dataThrough };
  const known = getFinalDays(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, latest);
  return (
    known
      .map(({ date }) => date)
      .sort()
      .at(-1) ?? dataThrough
  );
}
