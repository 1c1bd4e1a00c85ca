import { all } from '#engine/storage/query.ts';
import { completeDates } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween, isIsoDate } from '#shared/calendar-day.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import type { SearchProperty } from '../sites/search-property.ts';

export type ComparedRelease = Pick<
  ReleaseRow,
  'id' | 'site_uid' | 'release_date' | 'label' | 'affected_prefixes_json'
>;

/** How many days before a release are compared with as many after it. The day itself counts for neither. */
export const CHECKPOINTS: readonly number[] = [7, 14, 28];

/** The releases without a verdict. Nobody knows when a merged change went live until the owner has said so. */
export function unjudgedReleases({ db }: WorkspaceStore): ReleaseRow[] {
  return all(
    db,
    `SELECT * FROM site_releases
     WHERE verdict_signed_at IS NULL AND (detection_source <> 'pr_merge' OR EXISTS (
       SELECT 1 FROM work_order_verification WHERE kind = 'deployment' AND release_id = site_releases.id
     ))`,
  );
}

/** The checkpoints of a release whose days are all there, shortest first. */
export function completeCheckpoints(
  gsc: GscStore,
  { sourceId, filterScope }: SearchProperty,
  { release_date: day, affected_prefixes_json }: ComparedRelease,
): number[] {
  if (!isIsoDate(day)) return [];
  const longest = CHECKPOINTS.at(-1)!;
  const complete = completeDates(gsc, sourceId, addDays(day, -longest), addDays(day, longest), [
    releaseNamesPages(JSON.parse(affected_prefixes_json))
      ? { grain: 'page', filterScope: UNFILTERED }
      : { grain: 'property_anchor', filterScope },
  ]);
  return CHECKPOINTS.filter((count) =>
    [
      ...datesBetween(addDays(day, -count), addDays(day, -1)),
      ...datesBetween(addDays(day, 1), addDays(day, count)),
    ].every((date) => complete.has(date)),
  );
}
