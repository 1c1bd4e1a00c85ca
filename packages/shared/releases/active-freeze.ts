import { isIsoDate } from '../calendar-day.ts';
import type { RouteFreeze } from '../search/investigation.ts';

/** What a release says of its freeze: whether the owner has it on, and the day it ends on, if any. */
export interface FreezeOfRelease {
  freeze_active: 0 | 1;
  post_crawl_read_date: string | null;
}

/** A freeze still holds on its last day, when the release is read back. */
export function freezeHolds(release: FreezeOfRelease, today: string): boolean {
  const end = endOf(release);
  return release.freeze_active === 1 && (end === null || today <= end);
}

/** What the freezes of several releases come to: they hold until the last of them ends. */
export function activeFreeze(releases: readonly FreezeOfRelease[], today: string): RouteFreeze {
  const ends = releases.filter((release) => freezeHolds(release, today)).map(endOf);
  const dated = ends.filter((end) => end !== null);
  const isOpenEnded = dated.length < ends.length;
  return { active: ends.length > 0, until: isOpenEnded ? null : (dated.sort().at(-1) ?? null) };
}

/** Whoever logs a release may also write "soon", which ends nothing. */
function endOf({ post_crawl_read_date: end }: FreezeOfRelease): string | null {
  return end !== null && isIsoDate(end) ? end : null;
}
