import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { getWorkOrder, type WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** A Work Order with its site. The orders of a site that is being removed count as gone with it. */
export function requireOrder(workspace: WorkspaceStore, id: string): { order: WorkOrderRow; site: SiteRow } {
  const order = getWorkOrder(workspace, id);
  const site = order && getSite(workspace, order.site_uid);
  if (!site) throw new AppError('not_found', 'There is no such Work Order.', { id });
  return { order, site };
}

export function requireOrderOf(
  workspace: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  id: string,
): WorkOrderRow {
  const order = getWorkOrder(workspace, id);
  if (order?.site_uid === siteUid) return order;
  throw new AppError('not_found', 'There is no such Work Order of this site.', { id });
}
