import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import { codeOf } from '../../repositories/note-code.ts';
import { isPartOf } from '../../repositories/refs.ts';
import type { ServiceContext } from '../../service-context.ts';
import { type CheckedWork, mergeOrders } from '../repository/merge-orders.ts';
import { type ReleaseStart, releaseStart, whatToBringFirst } from '../repository/release-start.ts';
import { parting } from '../repository/submitted-change.ts';

/** The site without the work on an order and with it. */
export interface ChangeToCheck {
  mirror: GitPlace;
  base: string;
  head: string;
  /** What helps where the work may lack commits that it was begun on. */
  bringFirst: string | null;
  /** Why a release that begins there can't take the work; null also where the owner has to push something first. */
  conflict: { text: string; start: ReleaseStart } | null;
}

/**
 * What a release of the work alone would change if it was made now. Where none can be made, whatever the reason, the work
 * counts as it was handed in: releases are held against the facts once more.
 */
export async function changeToCheck(
  { stores, mirrors }: ServiceContext,
  site: SiteRow,
  work: CheckedWork,
): Promise<ChangeToCheck | null> {
  const code = await codeOf(stores, site);
  if (!code) return null;
  const { base, head } = work;
  const asHandedIn = {
    mirror: await mirrors.withCommit(code, head),
    base,
    head,
    bringFirst: null,
    conflict: null,
  };
  try {
    const mirror = await mirrors.follow(code);
    const start = await releaseStart(mirror, code, site, getSiteVerification(stores.control, site.site_uid));
    // Nobody would read what is there already, as where an agent has committed to the base branch.
    const shared = await parting(mirror, head, start.commit);
    if (shared && !(await isPartOf(mirror, shared, base))) return asHandedIn;
    const bringFirst = await whatToBringFirst(mirror, base, start);
    try {
      const [released] = await mergeOrders(mirror, code, start, [work]);
      if (!released) return asHandedIn;
      return { mirror, base: start.commit, head: released.after, bringFirst, conflict: null };
    } catch (error) {
      const isConflict = error instanceof AppError && error.details.reason === 'merge_conflict';
      // What the owner has yet to push is no fault of the work.
      if (!isConflict || bringFirst) throw error;
      return { ...asHandedIn, conflict: { text: error.message, start } };
    }
  } catch (error) {
    if (error instanceof AppError) return asHandedIn;
    throw error;
  }
}
