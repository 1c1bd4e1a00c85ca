import { get } from '#engine/storage/query.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isAroundChristmas } from '#shared/around-christmas.ts';
import { addDays } from '#shared/calendar-day.ts';
import { plainDate } from '#shared/plain-date.ts';
import { sumOf } from '#shared/sum.ts';

const LEAST_DAYS_WITHOUT = 11;
/** Where so many visits are to be expected, at least one of them comes. */
const LEAST_EXPECTED = 7;
const USUAL_DAYS = 56;
/** One busy day, as when its owner tries out a new site, says little of the others. */
const MOST_ON_A_DAY = 4;
/** What a business that closes over Christmas keeps of its visits. */
const LEFT_AT_CHRISTMAS = 1 / 4;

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
 * gone, as from a site that was rebuilt, so the fewer visits a site has, the longer it has to be without any.
 */
export function stoppedVisitsInWords(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  last: string,
): string | null {
  const without = listGa4Daily(workspace, siteUid, { propertyId, startDate: addDays(last, 1) });
  if (without.length < LEAST_DAYS_WITHOUT) return null;
  const before = { startDate: addDays(last, 1 - USUAL_DAYS), endDate: last };
  const visits = sumOf(listGa4Daily(workspace, siteUid, { propertyId, ...before }), ({ sessions }) =>
    Math.min(sessions ?? 0, MOST_ON_A_DAY),
  );
  const days = sumOf(without, ({ date }) => (isAroundChristmas(date) ? LEFT_AT_CHRISTMAS : 1));
  return (visits / USUAL_DAYS) * days < LEAST_EXPECTED
    ? null
    : `Google Analytics has shown no visits since ${plainDate(last)}. Check that its tag is still on the site.`;
}
