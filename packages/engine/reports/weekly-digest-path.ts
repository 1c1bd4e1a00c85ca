import { createHash } from 'node:crypto';
import { lstatSync } from 'node:fs';
import { join } from 'node:path';

export const MAX_DIGEST_BYTES = 1024 * 1024;

/** A site's weekly report in the data directory's reports folder. */
export function weeklyDigestFileName(siteUid: string, endDate: string): string {
  return `weekly-${createHash('sha256').update(siteUid).digest('hex')}-${endDate}.html`;
}

/**
 * The report of the week that ended that day, or null when there is none to show. Links are never followed: only what
 * the service itself wrote there may be shown in the file manager.
 */
export function weeklyDigestPath(folder: string, siteUid: string, endDate: string): string | null {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(endDate) || !statItself(folder)?.isDirectory()) return null;
  const path = join(folder, weeklyDigestFileName(siteUid, endDate));
  const file = statItself(path);
  return file?.isFile() && file.size <= MAX_DIGEST_BYTES ? path : null;
}

function statItself(path: string) {
  return lstatSync(path, { throwIfNoEntry: false });
}
