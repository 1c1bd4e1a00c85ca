import { all } from '#engine/storage/query.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getPartitionLog } from '#engine/storage/warehouse/partition-log.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween, isIsoDate } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';
import { releaseNamesPages } from '#shared/releases/route-freeze.ts';
import type { SearchProperty } from '../sites/search-property.ts';

export type ComparedRelease = Pick<
  ReleaseRow,
  'id' | 'site_uid' | 'release_date' | 'label' | 'affected_prefixes_json'
>;

/** How many days before a release are compared with as many after it. The day itself counts for neither. */
export const CHECKPOINTS = [7, 14, 28] as const;
export type Checkpoint = (typeof CHECKPOINTS)[number];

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

/** Whether a change went live, as far as anybody knows. */
export function liveReleases(workspace: WorkspaceStore): (release: ReleaseRow) => boolean {
  const unjudged = new Set(unjudgedReleases(workspace).map(({ id }) => id));
  return ({ id, verdict }) => verdict !== null || unjudged.has(id);
}

/** The days around a release whose figures are final and whole: those of its pages, or of the property. */
export function comparableDays(
  gsc: GscStore,
  { sourceId, filterScope }: SearchProperty,
  { release_date: day, affected_prefixes_json }: ComparedRelease,
): Set<string> {
  const longest = CHECKPOINTS.at(-1)!;
  const needed = releaseNamesPages(JSON.parse(affected_prefixes_json))
    ? { grain: 'page', filterScope: UNFILTERED }
    : { grain: 'property_anchor', filterScope };
  const period = { startDate: addDays(day, -longest), endDate: addDays(day, longest) };
  const rows = getPartitionLog(gsc, sourceId, period).filter(
    (row) =>
      row.grain === needed.grain &&
      row.filter_scope === needed.filterScope &&
      row.search_type === 'web' &&
      row.final_at_fetch === 1 &&
      row.truncated === 0,
  );
  return new Set(rows.map(({ date }) => date));
}

/** The same number of days on both sides of a release. */
export function periodsAround(day: string, days: number): { before: Period; after: Period } {
  return {
    before: { startDate: addDays(day, -days), endDate: addDays(day, -1) },
    after: { startDate: addDays(day, 1), endDate: addDays(day, days) },
  };
}

/** The checkpoints of a release whose days are all there, shortest first. */
export function completeCheckpoints(
  gsc: GscStore,
  property: SearchProperty,
  release: ComparedRelease,
): Checkpoint[] {
  const day = release.release_date;
  if (!isIsoDate(day)) return [];
  const known = comparableDays(gsc, property, release);
  return CHECKPOINTS.filter((count) =>
    Object.values(periodsAround(day, count)).every(({ startDate, endDate }) =>
      datesBetween(startDate, endDate).every((date) => known.has(date)),
    ),
  );
}
