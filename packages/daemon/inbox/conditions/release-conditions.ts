import { all } from '#engine/storage/query.ts';
import { completeDates } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween, isCalendarDay } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import type { TaskStores } from '../../store-work/store-tasks.ts';
import { type Condition, condition } from '../condition.ts';

type Release = Pick<ReleaseRow, 'id' | 'site_uid' | 'release_date' | 'label' | 'affected_prefixes_json'>;

/** How many days on each side of a release are compared. */
const CHECKPOINTS = [28, 14, 7];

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

/** Nobody knows when a merged change went live until the owner has said so. */
function unjudgedReleases({ db }: WorkspaceStore): Release[] {
  return all(
    db,
    `SELECT id, site_uid, release_date, label, affected_prefixes_json FROM site_releases
     WHERE verdict_signed_at IS NULL AND (detection_source <> 'pr_merge' OR EXISTS (
       SELECT 1 FROM work_order_verification WHERE kind = 'deployment' AND release_id = site_releases.id
     ))`,
  );
}

function readyComparison(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty,
  release: Release,
): Condition | null {
  const day = release.release_date;
  if (!isCalendarDay(day)) return null;
  const [longest] = CHECKPOINTS as [number];
  const complete = completeDates(gsc, property.sourceId, addDays(day, -longest), addDays(day, longest), [
    releaseNamesPages(JSON.parse(release.affected_prefixes_json))
      ? { grain: 'page', filterScope: UNFILTERED }
      : { grain: 'property_anchor', filterScope: property.filterScope },
  ]);
  const days = CHECKPOINTS.find((count) =>
    [
      ...datesBetween(addDays(day, -count), addDays(day, -1)),
      ...datesBetween(addDays(day, 1), addDays(day, count)),
    ].every((date) => complete.has(date)),
  );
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
