import { safeJsonObject } from '../storage/safe-json-object.ts';
import { SITE_PURGE_MARKER_PREFIX } from '../storage/workspace/site-removal.ts';
import { getSiteIncludingHidden } from '../storage/workspace/sites.ts';
import type { WorkspaceStore } from '../storage/workspace/workspace-store.ts';

/** All by which a site can be told from what is written about it. */
export interface SiteIdentity {
  siteUid: string;
  slug: string;
  name: string;
  domain: string;
}

/** Shorter than that, a name stands in everything. */
const SHORTEST = 3;

/** Of a site that is there, or of which only the mark of its removal is left. */
export function siteIdentity(workspace: WorkspaceStore, siteUid: string): SiteIdentity | null {
  const site = getSiteIncludingHidden(workspace, siteUid);
  if (site) return { siteUid, slug: site.slug, name: site.name, domain: site.domain };
  const marker = workspace.getMeta(SITE_PURGE_MARKER_PREFIX + siteUid);
  if (marker === null) return null;
  const { identity } = safeJsonObject(marker);
  const { slug = '', name = slug, domain = '' } = (identity ?? {}) as Partial<SiteIdentity>;
  return { siteUid, slug, name, domain };
}

/** Tells whether a text names the site: by its id, its address or one of its names, as whole words. */
export function siteNamer({ siteUid, slug, name, domain }: SiteIdentity): (text: unknown) => boolean {
  const names = [siteUid, domain, slug, name, JSON.stringify(name).slice(1, -1)];
  const patterns = [...new Set(names)].filter((each) => each.length >= SHORTEST).map(RegExp.escape);
  const pattern = new RegExp(`(?<![\\p{L}\\p{N}])(?:${patterns.join('|')})(?![\\p{L}\\p{N}])`, 'iu');
  return (text) => typeof text === 'string' && pattern.test(text);
}
