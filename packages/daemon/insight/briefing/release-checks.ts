/*
 * Sorts a site's open experiments by how far its search data reaches past their release: waiting
 * for a first checkpoint, ready, or incomplete where the checkpoint's day has passed but its data
 * is not whole. The last day of the property's searches is the yardstick for the states and for
 * the next date alike.
 */
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { addDays } from '#shared/calendar-day.ts';
import { CHECKPOINTS, completeCheckpoints } from '../../releases/checkpoints.ts';
import { unjudgedReleases } from '../../releases/live-releases.ts';
import { GSC_LAG_DAYS } from '../../releases/read-back.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { openExperiments } from '../experiments/open-experiments.ts';

/** How far the comparisons around a site's releases have come that the owner expects something of. */
export function releaseChecks(
  { gsc, workspace }: TaskStores,
  site: SiteRow,
  property: SearchProperty | null,
): WeeklySite['experiments'] {
  const open = openExperiments(workspace, site, property, unjudgedReleases(workspace));
  const nothing = { total: 0, checked: 0, ready: 0, waiting: 0, incomplete: 0, nextDate: null };
  // Marked as unavailable, so that it is not mistaken for a site without experiments.
  if (open === null) return { ...nothing, unavailable: true };
  const through = property?.dataThrough ?? null;
  // Without searches no state can be told, but the total is still known.
  if (property === null || through === null) return { ...nothing, total: open.total };
  const stateOf = (release: ReleaseRow) => {
    // The latest checkpoint that the searches have reached, which needs CHECKPOINTS in ascending
    // order. An earlier complete one does not make up for it.
    const due = CHECKPOINTS.findLast((days) => addDays(release.release_date, days) <= through);
    if (due === undefined) return 'waiting';
    return completeCheckpoints(gsc, property, release).includes(due) ? 'ready' : 'incomplete';
  };
  const states = open.comparable.map(stateOf);
  const count = (state: (typeof states)[number]) => states.filter((each) => each === state).length;
  const coming = open.comparable.flatMap(({ release_date: day }) =>
    CHECKPOINTS.map((days) => addDays(day, days)).filter((last) => last > through),
  );
  // ISO days sort as text in calendar order, so the first is the nearest one ahead.
  const next = coming.sort()[0];
  return {
    total: open.total,
    checked: states.length,
    ready: count('ready'),
    waiting: count('waiting'),
    incomplete: count('incomplete'),
    nextDate: next === undefined ? null : addDays(next, GSC_LAG_DAYS),
  };
}
