import type { WorkOrderRow } from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id and an order's: the key in `workspace_meta` for who made the order, which its table has no column for. */
const PREFIX = 'site.work_order_maker.';

type Order = Pick<WorkOrderRow, 'id' | 'site_uid'>;

export function saveWorkOrderMaker(workspace: WorkspaceStore, order: Order, actor: string): void {
  workspace.setMeta(keyOf(order), actor);
}

/** Nobody knows who made the orders from before this was kept, so they count as the owner's. */
export function isMadeByAgent(workspace: WorkspaceStore, order: Order): boolean {
  return (workspace.getMeta(keyOf(order)) ?? 'owner') !== 'owner';
}

function keyOf({ id, site_uid: siteUid }: Order): string {
  return `${PREFIX}${siteUid}.${id}`;
}
