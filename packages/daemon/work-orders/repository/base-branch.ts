import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { deployRefOf, LIST_REFS, refsIn } from '../../repositories/refs.ts';
import { runGit, tryGit } from '../../repositories/run-git.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import type { LeaseBase } from '../lease.ts';

/** Where work on a site starts from at this moment: its base branch, with what is on this computer only. */
export async function baseOfWork(
  code: SiteCode,
  { baseBranch }: SiteVerificationSettings,
): Promise<LeaseBase> {
  const refs = refsIn(await runGit(code, ...LIST_REFS));
  const name = baseBranch ?? branchOf(deployRefOf(refs)?.name);
  const [own, pushed] = [`refs/heads/${name}`, `refs/remotes/origin/${name}`].map((ref) =>
    refs.find((each) => each.name === ref),
  );
  const isBehind =
    own?.commit === pushed?.commit ||
    (own &&
      pushed &&
      (await tryGit(code, 'merge-base', '--is-ancestor', own.commit, pushed.commit)) !== null);
  const base = isBehind ? pushed : (own ?? pushed);
  return { ref: base?.name ?? null, commit: base?.commit ?? null };
}

/** A branch's name without where it is. */
export function branchOf(ref: string | null | undefined): string | null {
  return ref?.replace(/^refs\/(heads|remotes\/origin)\//, '') ?? null;
}
