import { safeJsonObject } from '../storage/safe-json-object.ts';
import { SITE_PURGE_MARKER_PREFIX } from '../storage/workspace/site-removal.ts';
import { getSiteIncludingHidden, type SiteRow } from '../storage/workspace/sites.ts';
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

/** What identifies a site that is there, or of which only the mark of its removal is left. */
export function siteIdentity(workspace: WorkspaceStore, siteUid: string): SiteIdentity | null {
  const site = getSiteIncludingHidden(workspace, siteUid);
  if (site) return identityOf(site);
  const marker = workspace.getMeta(SITE_PURGE_MARKER_PREFIX + siteUid);
  if (marker === null) return null;
  const { identity } = safeJsonObject(marker);
  const { slug = '', name = slug, domain = '' } = (identity ?? {}) as Partial<SiteIdentity>;
  return { siteUid, slug, name, domain };
}

export function identityOf({ site_uid: siteUid, slug, name, domain }: SiteRow): SiteIdentity {
  return { siteUid, slug, name, domain };
}

/**
 * Tells whether a text names the site: by its id, its address or one of its names, as whole words. "Acme West" and
 * acme.com.au are another site's, and don't name Acme at acme.com.
 */
export function siteNamer(
  site: SiteIdentity,
  otherSites: readonly SiteIdentity[],
): (text: unknown) => boolean {
  const own = namesOf(site);
  const named = anyOf(own);
  const longer = otherSites.flatMap(namesOf).filter((name) => !own.includes(name) && named.test(name));
  const namesOthers = longer.length > 0 ? anyOf(longer) : null;
  return (text) =>
    typeof text === 'string' &&
    named.test(text) &&
    (!namesOthers || text.split(namesOthers).some((rest) => named.test(rest)));
}

function namesOf({ siteUid, slug, name, domain }: SiteIdentity): string[] {
  const names = new Set([siteUid, domain, slug, name, JSON.stringify(name).slice(1, -1)]);
  return [...names].filter((each) => each.length >= SHORTEST);
}

function anyOf(names: readonly string[]): RegExp {
  const any = names.map(RegExp.escape).join('|');
  return new RegExp(`(?<![\\p{L}\\p{N}])(?:${any})(?![\\p{L}\\p{N}])`, 'iu');
}
