import { AppError } from '#shared/errors/app-error.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * While a site is being removed, `workspace_meta` holds a marker: this prefix and the site's id, with the site's
 * slug and domain under `identity`. It outlives an interrupted removal, so half a site is never shown.
 */
export const SITE_PURGE_MARKER_PREFIX = 'site.purge_pending.';

/** The condition that leaves out sites under removal, for queries on `sites`. */
export const NOT_BEING_PURGED = `NOT EXISTS (
  SELECT 1 FROM workspace_meta WHERE key = '${SITE_PURGE_MARKER_PREFIX}' || sites.site_uid
)`;

/** Hides a site until its removal has come to its end. */
export function markForRemoval(
  workspace: WorkspaceStore,
  siteUid: string,
  identity: { slug: string; name: string; domain: string },
): void {
  workspace.setMeta(SITE_PURGE_MARKER_PREFIX + siteUid, JSON.stringify({ identity }));
}

/** The sites whose removal has begun and not ended. */
export function listSitesUnderRemoval({ db }: WorkspaceStore): string[] {
  return all<{ siteUid: string }>(
    db,
    `SELECT substr(key, ${SITE_PURGE_MARKER_PREFIX.length + 1}) AS siteUid FROM workspace_meta
     WHERE key GLOB '${SITE_PURGE_MARKER_PREFIX}*'`,
  ).map(({ siteUid }) => siteUid);
}

export function endRemovalOf({ db }: Pick<WorkspaceStore, 'db'>, siteUid: string): void {
  writeTx(db, () =>
    run(db, `DELETE FROM workspace_meta WHERE key = '${SITE_PURGE_MARKER_PREFIX}' || :siteUid`, { siteUid }),
  );
}

export function isBeingPurged(workspace: WorkspaceStore, siteUid: string): boolean {
  return workspace.getMeta(SITE_PURGE_MARKER_PREFIX + siteUid) !== null;
}

/** Whether a removal is under way of a site with this slug, domain or id. */
export function purgePendingFor(
  workspace: WorkspaceStore,
  slug: string,
  domain: string,
  siteUid: string | null,
): boolean {
  // CASE, because SQLite may test the sides of an AND in any order and fails on text that is not JSON.
  const marker = get(
    workspace.db,
    `SELECT 1 FROM workspace_meta
     WHERE key GLOB '${SITE_PURGE_MARKER_PREFIX}*'
       AND CASE WHEN json_valid(value) THEN
         value ->> '$.identity.slug' = :slug
         OR value ->> '$.identity.domain' = :domain
         OR key = '${SITE_PURGE_MARKER_PREFIX}' || :siteUid
       END`,
    { slug, domain, siteUid },
  );
  return marker !== null;
}

export function removalConflict(): AppError {
  return new AppError(
    'conflict',
    'That site is being removed, so it cannot be added or changed.',
    { reason: 'site_purge_in_progress' },
    'Wait for the removal to finish, then add the site again as a new site.',
  );
}
