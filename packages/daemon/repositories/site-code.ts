import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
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
  /** What the repository consisted of. Left out when that could not be read: then only what lies in the folder counts. */
  places?: Places;
}

type Site = Pick<SiteRow, 'site_uid' | 'repo_path'>;

export function noteOf(control: ControlStore, site: Site): SiteCode | null {
  return JSON.parse(getConfig(control, keyOf(site)) ?? 'null');
}

export function saveNote(control: ControlStore, site: Site, note: SiteCode | null): void {
  const text = JSON.stringify(note);
  // What can't be read yet is tried again at every look.
  if (text !== getConfig(control, keyOf(site))) setOwnConfig(control, keyOf(site), text);
}

function keyOf({ site_uid: siteUid }: Site): string {
  return `repository.folder.${siteUid}`;
}
