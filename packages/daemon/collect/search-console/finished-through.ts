import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { all } from '#engine/storage/query.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { gscPropertyMatchesDomain } from '#shared/google-properties.ts';
import { sumOf } from '#shared/sum.ts';

const KEPT_AS = 'google.searches_finished_through';
/** On so many days of these, other sites have to have been shown. Then ten without any are no chance. */
const TELLING_DAYS = 14;
const LEAST_SHOWN = 5;

/** The latest day that Google has finished, as it last said of any property. Empty while it hasn't said. */
export function finishedThrough(control: ControlStore, today: string): string {
  const date = getConfig(control, KEPT_AS) ?? '';
  // A later one is that of a clock that has been set right since.
  return date < today ? date : '';
}

/**
 * Whether Google shows nothing of other sites either since it finished its last day. They don't all lose their searches at
 * once, so it is late with every property. Of those that it was asked for lately, the busy ones tell.
 */
export function isLateWithOthers(
  { db }: GscStore,
  property: string,
  finished: string,
  askedSince: string,
): boolean {
  const shown = all<{ other: string; days: number }>(
    db,
    `SELECT property AS other, count(DISTINCT iif(row_count > 0, date, NULL)) AS days
     FROM gsc_sources JOIN gsc_partition_log USING (source_id)
     WHERE retired_at IS NULL AND property IS NOT NULL AND date > :since AND search_type = 'web'
       AND grain = 'page_anchor'
     GROUP BY source_id HAVING max(date) > :askedSince`,
    { since: addDays(finished, -TELLING_DAYS), askedSince },
  );
  const others = shown.filter(({ other }) => !gscPropertyMatchesDomain(other, property));
  return sumOf(others, ({ days }) => days) >= LEAST_SHOWN;
}

export function saveFinished(control: ControlStore, date: string, today: string): void {
  if (date > finishedThrough(control, today)) setOwnConfig(control, KEPT_AS, date);
}
