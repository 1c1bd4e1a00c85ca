import { getSiteLocation, type SiteLocationRow } from '#engine/storage/workspace/site-locations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';

export function requireLocation(workspace: WorkspaceStore, siteUid: string, id: string): SiteLocationRow {
  const location = getSiteLocation(workspace, id);
  if (location?.site_uid === siteUid) return location;
  throw new AppError('not_found', 'That location is not on this site.', { locationId: id });
}
