import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { BriefingInput } from '#shared/briefing/daily-briefing.ts';
import { requireSite } from '../../sites/require-site.ts';

interface BriefedSites {
  total: number;
  offset: number;
  sites: SiteRow[];
}

/** The sites that are named, or else a page of all, by name. Prospects have no figures of their own to brief on. */
export function briefedSites(
  workspace: WorkspaceStore,
  { siteUids, offset = 0 }: BriefingInput,
  mostOnPage: number,
): BriefedSites {
  const named = siteUids?.map((siteUid) => requireSite(workspace, { siteUid }));
  if (named) return { total: named.length, offset, sites: named };
  const all = listSites(workspace).filter(({ client_group }) => client_group !== 'prospect');
  return { total: all.length, offset, sites: all.slice(offset, offset + mostOnPage) };
}
