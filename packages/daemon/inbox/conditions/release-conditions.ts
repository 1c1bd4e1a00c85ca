import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import {
  type ComparedRelease,
  completeCheckpoints,
  unjudgedReleases,
} from '../../releases/compared-releases.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/store-tasks.ts';

/** For each release without a verdict, the longest comparison whose days are all there. */
export function releaseConditions(
  { workspace, gsc }: TaskStores,
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  const releases = Map.groupBy(unjudgedReleases(workspace), ({ site_uid }) => site_uid);
  return [...releases].flatMap(([siteUid, own]) => {
    const site = sites.get(siteUid);
    const property = site && searchPropertyOf(gsc, site);
    return property ? own.flatMap((release) => readyComparison(gsc, site, property, release) ?? []) : [];
  });
}

function readyComparison(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty,
  release: ComparedRelease,
): Condition | null {
  const day = release.release_date;
  const days = completeCheckpoints(gsc, property, release).at(-1);
  if (days === undefined) return null;
  return condition(site, {
    id: `experiment:${release.id}:${days}`,
    kind: 'experiment_checkpoint',
    severity: 'info',
    title: `${days} days after “${release.label}” can be compared`,
    detail: `Search Console is complete for ${plainDateRange(addDays(day, -days), addDays(day, days))}.`,
    focus: inboxFocus.experiment(release.id, days),
  });
}
