import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { pageKey, typedPath } from '#shared/page-address.ts';
import { pageFreezes } from '../releases/page-freezes.ts';
import { dayOfSite } from '../sites/day-of-site.ts';

/** The pages that an order is about, each a path of the site or a whole address. */
export function targetsOf(order: Pick<WorkOrderRow, 'target_urls_json'>): string[] {
  return JSON.parse(order.target_urls_json);
}

/** Null for a target on another host. */
export function targetAddress(site: SiteRow, target: string): string | null {
  const path = typedPath(site, target);
  return path === null ? null : new URL(site.url).origin + path;
}

/** Whether an address is that of a page that the order is about, rather than of a preview. */
export function isTarget(site: SiteRow, order: WorkOrderRow, address: string): boolean {
  return targetsOf(order).some((target) => pageKey(targetAddress(site, target) ?? '') === pageKey(address));
}

/** A test for whether a release's freeze covers any of the targets today. */
export function targetFreezes(workspace: WorkspaceStore, site: SiteRow): (targets: string[]) => boolean {
  const freezeOf = pageFreezes(listReleases(workspace, site.site_uid), dayOfSite(site, new Date()));
  // An order without targets is about no page in particular: only a freeze of the whole site covers it.
  return (targets) =>
    (targets.length > 0 ? targets : ['']).some(
      (target) => freezeOf(targetAddress(site, target) ?? '').active,
    );
}
