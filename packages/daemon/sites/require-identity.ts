import { type SiteIdentity, siteIdentity } from '#engine/site-data/site-identity.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** Who a site is, also while it is being removed. */
export function requireIdentity(workspace: WorkspaceStore, siteUid: string): SiteIdentity {
  const site = siteIdentity(workspace, siteUid);
  if (site) return site;
  throw new AppError('not_found', 'There is no such site.', { siteUid });
}
