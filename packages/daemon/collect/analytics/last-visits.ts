import { get } from '#engine/storage/query.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { plainDate } from '#shared/plain-date.ts';

const LEAST_DAYS_WITHOUT = 11;
/** Of the days without visits, so many would usually have had some. Fewer can be chance. */
const LEAST_MISSED = 6;
const USUAL_DAYS = 56;

/** The last day on which a property counted somebody. Null before the first. */
export function lastDayWithVisits({ db }: WorkspaceStore, siteUid: string, property: string): string | null {
  const last = get<{ date: string }>(
    db,
    `SELECT date FROM ga4_daily WHERE site_uid = :siteUid AND property_id = :property AND sessions > 0
     ORDER BY date DESC LIMIT 1`,
    { siteUid, property },
  );
  return last?.date ?? null;
}

/**
 * What to say where nobody has been counted for long. Google Analytics answers the same when nobody came and when its tag is
 * gone, as from a site that was rebuilt. Where most days have visits, eleven without any are enough to tell; where every ninth
 * day has some, it takes 54.
 */
export function stoppedVisitsInWords(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  last: string,
): string | null {
  const without = listGa4Daily(workspace, siteUid, { propertyId, startDate: addDays(last, 1) });
  const before = { startDate: addDays(last, 1 - USUAL_DAYS), endDate: last };
  const usual = listGa4Daily(workspace, siteUid, { propertyId, ...before });
  const withVisits = usual.filter(({ sessions }) => sessions !== null && sessions > 0);
  const missed = (without.length * withVisits.length) / usual.length;
  return without.length < LEAST_DAYS_WITHOUT || missed < LEAST_MISSED
    ? null
    : `Google Analytics has shown no visits since ${plainDate(last)}. Check that its tag is still on the site.`;
}
