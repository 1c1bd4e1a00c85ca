import { all } from '#engine/storage/query.ts';
import type { ReleaseRow } from '#engine/storage/workspace/releases.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';

/** The releases without a verdict. Nobody knows when a merged change went live until the owner has said so. */
export function unjudgedReleases({ db }: WorkspaceStore): ReleaseRow[] {
  return all(
    db,
    `SELECT * FROM site_releases
     WHERE verdict_signed_at IS NULL AND (detection_source <> 'pr_merge' OR id IN (
       SELECT release_id FROM work_order_verification WHERE kind = 'deployment'
     ))`,
  );
}

/** Whether a change went live, as far as anybody knows. */
export function liveReleases(workspace: WorkspaceStore): (release: ReleaseRow) => boolean {
  const unjudged = new Set(unjudgedReleases(workspace).map(({ id }) => id));
  return ({ id, verdict }) => verdict !== null || unjudged.has(id);
}
