import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import type { GitPlace } from '../../repositories/git-process.ts';
import { deployRefOf, isPartOf, OWN_BRANCHES, PUSHED_BRANCHES, readRefs } from '../../repositories/refs.ts';
import type { LeaseBase } from '../lease.ts';

/** Where work on a site starts from at this moment: its base branch, with what is on this computer only. */
export async function baseOfWork(
  repository: GitPlace,
  { baseBranch }: SiteVerificationSettings,
): Promise<LeaseBase> {
  const refs = await readRefs(repository);
  const name = baseBranch ?? branchOf(deployRefOf(refs)?.name);
  const [own, pushed] = [OWN_BRANCHES, PUSHED_BRANCHES].map((kind) =>
    refs.find((ref) => ref.name === `${kind}${name}`),
  );
  const commit = await tipOf(repository, own?.commit, pushed?.commit);
  const base = commit === pushed?.commit ? pushed : own;
  return { ref: base?.name ?? null, commit: base?.commit ?? null };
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
