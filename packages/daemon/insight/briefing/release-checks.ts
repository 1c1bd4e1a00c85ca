import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import {
  CHECKPOINTS,
  type ComparedRelease,
  completeCheckpoints,
  unjudgedReleases,
} from '../../releases/compared-releases.ts';
import type { SearchProperty } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/store-tasks.ts';

/** Google needs so long until the figures of a day are final. */
const DAYS_TO_FINISH = 3;

/** How far the comparisons around a site's releases have come, as long as these have no verdict. */
export function releaseChecks(
  { gsc, workspace }: TaskStores,
  { site_uid }: SiteRow,
  property: SearchProperty | null,
): WeeklySite['experiments'] {
  const releases = unjudgedReleases(workspace).filter(
    (release) => release.site_uid === site_uid && isIsoDate(release.release_date),
  );
  const through = property?.dataThrough ?? null;
  const checked = property === null || through === null ? [] : releases;
  const stateOf = (release: ComparedRelease) => {
    const due = CHECKPOINTS.findLast((days) => addDays(release.release_date, days) <= through!);
    if (due === undefined) return 'waiting';
    return completeCheckpoints(gsc, property!, release).includes(due) ? 'ready' : 'incomplete';
  };
  const states = checked.map(stateOf);
  const count = (state: (typeof states)[number]) => states.filter((each) => each === state).length;
  const coming = checked.flatMap(({ release_date: day }) =>
    CHECKPOINTS.map((days) => addDays(day, days)).filter((last) => last > through!),
  );
  const next = coming.sort()[0];
  return {
    total: releases.length,
    checked: checked.length,
    ready: count('ready'),
    waiting: count('waiting'),
    incomplete: count('incomplete'),
    nextDate: next === undefined ? null : addDays(next, DAYS_TO_FINISH),
  };
}
