import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { realPath } from '#engine/storage/is-inside.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { Places } from './repository-places.ts';

/**
 * The code of a site, as far as it may be read. Agents work in the folder, and could have its repository lead to another
 * client's, or have the owner's logins sent elsewhere. So what counts is what was noted when the site got the folder.
 */
export interface SiteCode {
  path: string;
  /** Where "origin" led, as `originIn` tells it. Null when that could not be read. */
  origin: string | null;
  /** What the repository consisted of. */
  places: Places;
}

/** Without places when these could not be read. */
export type CodeNote = Omit<SiteCode, 'places'> & Partial<Pick<SiteCode, 'places'>>;

type Site = Pick<SiteRow, 'site_uid' | 'repo_path'>;

/** Null where the site has none. */
export function codeOf(control: ControlStore, site: Site): SiteCode | null {
  const { repo_path: path } = site;
  if (!path) return null;
  const note = noteOf(control, site);
  const { origin, places } = note?.path === path ? note : { origin: null };
  return { path, origin, places: places ?? { [path]: realPath(path) } };
}

export function noteOf(control: ControlStore, site: Site): CodeNote | null {
  return JSON.parse(getConfig(control, keyOf(site)) ?? 'null');
}

export function saveNote(control: ControlStore, site: Site, note: CodeNote | null): void {
  setOwnConfig(control, keyOf(site), JSON.stringify(note));
}

function keyOf({ site_uid: siteUid }: Site): string {
  return `repository.folder.${siteUid}`;
}
