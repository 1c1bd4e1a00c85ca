import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { openExperiments } from '../../insight/experiments/open-experiments.ts';
import { completeCheckpoints } from '../../releases/checkpoints.ts';
import { unjudgedReleases } from '../../releases/live-releases.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

/** For each release that the owner expects something of, every comparison whose days are all there. */
export function releaseConditions(
  { workspace, gsc }: TaskStores,
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  const releases = Map.groupBy(unjudgedReleases(workspace), ({ site_uid }) => site_uid);
  return [...releases].flatMap(([siteUid, own]) => {
    const site = sites.get(siteUid);
    const property = site && searchPropertyOf(gsc, site);
    if (!property) return [];
    // What can't be read is told where the experiments are; the Inbox goes on without them.
    const { comparable } = openExperiments(workspace, site, property, own) ?? { comparable: [] };
    return comparable.flatMap((release) => readyComparisons(gsc, site, property, release));
  });
}

function readyComparisons(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty,
  release: ReleaseRow,
): Condition[] {
  const day = release.release_date;
  return completeCheckpoints(gsc, property, release).map((days) =>
    condition(site, {
      id: `experiment:${release.id}:${days}`,
      kind: 'experiment_checkpoint',
      severity: 'info',
      title: `${days} days after “${release.label}” can be compared`,
      detail: `Search Console is complete for ${plainDateRange(addDays(day, -days), addDays(day, days))}.`,
      focus: inboxFocus.experiment(release.id, days),
    }),
  );
}
