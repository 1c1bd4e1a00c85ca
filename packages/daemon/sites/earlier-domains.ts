import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { gscPropertyMatchesDomain } from '#shared/google-properties.ts';
import { isoUtcNow } from '#shared/stored-time.ts';

interface Moves {
  /** When the site came to the domain that it has now. Null for one that has always been there. */
  movedAt: string | null;
  /** Google and others know it by these for months. */
  earlierDomains: string[];
}

export function movesOf(workspace: WorkspaceStore, siteUid: string): Moves {
  const known = safeJsonObject(workspace.getMeta(keyOf(siteUid))) as Partial<Moves>;
  return { movedAt: null, earlierDomains: [], ...known };
}

export function noteMove(workspace: WorkspaceStore, before: SiteRow, { domain }: SiteRow): void {
  if (domain === before.domain) return;
  const { movedAt, earlierDomains } = movesOf(workspace, before.site_uid);
  const now = new Date();
  // Whoever changes it again within a day had mistyped it, and it may be somebody else's.
  const isSlip = now.getTime() - Date.parse(movedAt ?? before.created_at) < DAY_MS;
  const moves: Moves = {
    movedAt: isoUtcNow(now),
    earlierDomains: [...earlierDomains, ...(isSlip ? [] : [before.domain])].filter(
      (earlier) => earlier !== domain,
    ),
  };
  workspace.setMeta(keyOf(before.site_uid), JSON.stringify(moves));
}

/** What is wrong with the Search Console property of a site that has left the property's domain. */
export function propertyLeftBehind(workspace: WorkspaceStore, site: SiteRow): AppError | null {
  const property = site.gsc_property ?? '';
  if (gscPropertyMatchesDomain(property, site.domain)) return null;
  const { earlierDomains } = movesOf(workspace, site.site_uid);
  const left = earlierDomains.find((domain) => gscPropertyMatchesDomain(property, domain));
  if (left === undefined) return null;
  return new AppError(
    'invalid_input',
    `The site's Search Console property is still that of ${left}.`,
    { field: 'gsc_property' },
    `Choose the one of ${site.domain} in the site's settings. What was collected so far is kept.`,
  );
}

/** Among the workspace's further settings, which go with the site. */
function keyOf(siteUid: string): string {
  return `site.moves.${siteUid}`;
}
