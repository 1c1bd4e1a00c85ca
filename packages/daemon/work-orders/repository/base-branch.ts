import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { GitFailure } from '../../repositories/git-process.ts';
import { deployRefOf, LIST_REFS, type Ref, refsIn } from '../../repositories/refs.ts';
import { runGitAtOnce } from '../../repositories/run-git.ts';
import type { LeaseBase } from '../lease.ts';

/**
 * Where work on a site starts from at this moment: its base branch, with what is on this computer only. Both are null
 * where no repository can be read.
 */
export function baseOfWork(site: SiteRow, { baseBranch }: SiteVerificationSettings): LeaseBase {
  const unknown = { ref: null, commit: null };
  if (!site.repo_path) return unknown;
  const git = (...args: string[]) => runGitAtOnce(site.repo_path!, ...args);
  try {
    const refs = refsIn(git(...LIST_REFS));
    const name = baseBranch ?? branchOf(deployRefOf(refs)?.name);
    const [own, pushed] = [`refs/heads/${name}`, `refs/remotes/origin/${name}`].map((ref) =>
      refs.find((each) => each.name === ref),
    );
    const base = own && pushed && isBehind(git, own, pushed) ? pushed : (own ?? pushed);
    return base ? { ref: base.name, commit: base.commit } : unknown;
  } catch (error) {
    if (error instanceof GitFailure) return unknown;
    throw error;
  }
}

/** A branch's name without where it is. */
export function branchOf(ref: string | null | undefined): string | null {
  return ref?.replace(/^refs\/(heads|remotes\/origin)\//, '') ?? null;
}

function isBehind(git: (...args: string[]) => string, own: Ref, pushed: Ref): boolean {
  try {
    git('merge-base', '--is-ancestor', own.commit, pushed.commit);
    return true;
  } catch {
    return false;
  }
}
