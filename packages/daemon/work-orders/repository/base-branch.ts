import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import {
  deployRefOf,
  isPartOf,
  OWN_BRANCHES,
  PUSHED_BRANCHES,
  type Ref,
  readRefs,
} from '../../repositories/refs.ts';
import type { LeaseBase } from '../lease.ts';

/** Where work on a site starts from at this moment: its base branch, with what is on this computer only. */
export async function baseOfWork(
  repository: GitPlace,
  { baseBranch }: Pick<SiteVerificationSettings, 'baseBranch'>,
): Promise<LeaseBase> {
  const refs = await readRefs(repository);
  const name = branchNamed(refs, baseBranch) ?? branchOf(deployRefOf(refs)?.name);
  const [own, pushed] = [OWN_BRANCHES, PUSHED_BRANCHES].map((kind) =>
    refs.find((ref) => ref.name === `${kind}${name}`),
  );
  const commit = await tipOf(repository, own?.commit, pushed?.commit);
  const base = commit === pushed?.commit ? pushed : own;
  return { ref: base?.name ?? (name && OWN_BRANCHES + name), commit: base?.commit ?? null };
}

/** The branch that somebody names, perhaps with where it is: "origin/main". One that is really called so comes first. */
export function branchNamed(refs: readonly Ref[], typed: string | null): string | null {
  if (typed === null || /^(origin\/)?HEAD$/.test(typed)) return null;
  const isThere = (name: string) =>
    refs.some((ref) => ref.name === OWN_BRANCHES + name || ref.name === PUSHED_BRANCHES + name);
  const bare = typed.replace(/^(refs\/)?(heads|remotes\/origin)\/|^origin\//, '');
  return [typed, bare].find(isThere) ?? typed;
}

/** For whoever needs a base that has no commit. */
export function noBaseBranch({ ref }: Pick<LeaseBase, 'ref'>): AppError {
  return new AppError(
    'conflict',
    ref === null
      ? "The base branch can't be found in the site's repository."
      : `The site's repository has no branch "${branchOf(ref)}", which is set as its base branch.`,
    { reason: 'no_base_branch' },
    "Name it under Agent builds in the site's settings.",
  );
}

/** Where a branch stands: as it is on this computer, unless that is only behind what was pushed. */
export async function tipOf(
  repository: GitPlace,
  own: string | undefined,
  pushed: string | undefined,
): Promise<string | undefined> {
  const isBehind = own && pushed && (await isPartOf(repository, own, pushed));
  return isBehind ? pushed : (own ?? pushed);
}

/** The base branch as "origin" has it, if it does. */
export function pushedBase({ ref }: Pick<LeaseBase, 'ref'>): string {
  return `${PUSHED_BRANCHES}${branchOf(ref)}`;
}

/** A branch's name without where it is. */
export function branchOf(ref: string | null | undefined): string | null {
  return ref?.replace(/^refs\/(heads|remotes\/origin)\//, '') ?? null;
}
