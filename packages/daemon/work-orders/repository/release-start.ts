import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import type { Mirror } from '../../repositories/mirrors.ts';
import { openRepository } from '../../repositories/open-repository.ts';
import { commitsIn, isPartOf } from '../../repositories/refs.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import { baseOfWork, branchOf, noBaseBranch, pushedBase } from './base-branch.ts';
import { assertOriginHeard } from './submitted-change.ts';

/** Where a release of a site begins. */
export interface ReleaseStart {
  /** The base branch's name without where it is. */
  branch: string;
  isPushed: boolean;
  commit: string;
}

/**
 * Where a release would begin now: not from the base branch of this computer, to which an agent can commit at any moment,
 * unless the site's changes stay here.
 */
export async function releaseStart(
  mirror: Mirror,
  code: SiteCode,
  { publish_policy: policy }: Pick<SiteRow, 'publish_policy'>,
  settings: SiteVerificationSettings,
): Promise<ReleaseStart> {
  const base = await baseOfWork(mirror, settings);
  const name = branchOf(base.ref);
  if (!name || !base.commit) throw noBaseBranch(base);
  if (policy === 'local') return { branch: name, isPushed: false, commit: base.commit };
  const commit = await pushedCommit(mirror, code, pushedBase(base));
  if (commit) return { branch: name, isPushed: true, commit };
  throw new AppError(
    'conflict',
    `The place that the site's repository is pushed to has no branch ${name}, which the release would begin from.`,
    { reason: 'base_not_pushed' },
    "Push it first, then ship the release again. If it has another name there, enter that under Agent builds in the site's settings.",
  );
}

/** Where a branch stands that was pushed; undefined where "origin" has none of that name. */
export async function pushedCommit(
  mirror: Mirror,
  code: SiteCode,
  name: string,
): Promise<string | undefined> {
  const known = (await commitsIn(mirror, [name])).get(name);
  if (known) return known;
  assertOriginHeard(mirror);
  if (!(mirror.origin instanceof AppError)) return;
  // Some hosts let in only the owner, who has fetched it from there.
  using site = await openRepository(code);
  return (await commitsIn(site.place, [name])).get(name);
}

export function inWords({ branch, isPushed }: ReleaseStart): string {
  return isPushed ? `the pushed ${branch}` : branch;
}

/** What helps where work was begun on commits that a release doesn't have; null where it has them all. */
export async function whatToBringFirst(
  mirror: GitPlace,
  base: string,
  start: ReleaseStart,
): Promise<string | null> {
  if (await isPartOf(mirror, base, start.commit)) return null;
  return `The work was begun on commits that are not on ${inWords(start)}. ${start.isPushed ? 'Push' : 'Merge'} those first.`;
}
