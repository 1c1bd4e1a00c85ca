import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { openWorkOrdersOnPage } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { RouteFreeze } from '#shared/search/investigation.ts';
import { pageFreezes } from '../../releases/page-freezes.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

/** What keeps anybody from starting on a page. */
export interface PageHold {
  freeze: RouteFreeze;
  order: OpenOrder | null;
}

interface OpenOrder {
  id: string;
  title: string;
  /** It doesn't go on before the owner has done something. */
  isWaiting: boolean;
}

/** The freezes that cover a page, and the latest Work Order on it. Without a page there are neither. */
export function pageHold(workspace: WorkspaceStore, site: SiteRow, url: string | null, now: Date): PageHold {
  const path = url === null ? undefined : URL.parse(url)?.pathname;
  if (path === undefined) return { freeze: { active: false, until: null }, order: null };
  const freezeOf = pageFreezes(listReleases(workspace, site.site_uid), dayOfSite(site, now));
  const [latest] = openWorkOrdersOnPage(workspace, site, path);
  return {
    freeze: freezeOf(path),
    // One whose lease ran out waits for the next agent, and one that a freeze holds for its end.
    order: latest ? { id: latest.id, title: latest.title, isWaiting: latest.status === 'needs_input' } : null,
  };
}
