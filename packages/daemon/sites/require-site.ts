import { getSite, getSiteBySlug, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';

/** The site that a request names by either key. One that is being removed counts as gone. */
export function requireSite(
  workspace: WorkspaceStore,
  { siteUid, slug }: Optional<{ siteUid: string; slug: string }>,
): SiteRow {
  if (!siteUid && !slug) {
    throw new AppError('invalid_input', 'Name the site, by its id or its short name.', { field: 'siteUid' });
  }
  const site = siteUid ? getSite(workspace, siteUid) : getSiteBySlug(workspace, slug!);
  if (!site) throw new AppError('not_found', 'There is no such site.', siteUid ? { siteUid } : { slug });
  return site;
}
