import type { ControlStore } from '#engine/storage/control/control-store.ts';
import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import { getAcceptedSubmission, listOtherHeads } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import type { BranchMove } from '#shared/daemon-registry/outputs/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { inOneLine } from '#shared/unseen-characters.ts';
import { askGit, type GitPlace, tryGit } from '../../repositories/git-process.ts';
import type { Mirror } from '../../repositories/mirrors.ts';
import { codeOf } from '../../repositories/note-code.ts';
import { OWN_BRANCHES, PUSHED_BRANCHES, pullRefsOf, type Ref, readRefs } from '../../repositories/refs.ts';
import type { ServiceContext } from '../../service-context.ts';
import { factsForClaims } from '../facts-for-claims.ts';
import { baseOfWork, pushedBase } from '../repository/base-branch.ts';
import type { CheckedWork } from '../repository/merge-orders.ts';
import { pushedCommit } from '../repository/release-start.ts';
import { requireOrder } from '../require-order.ts';

const MOST_NAMED = 10;

/** The work that an order stands for; null where there was no repository to check it in. */
export function checkedWork(
  control: ControlStore,
  { id, title, base_commit: leasedAt }: WorkOrderRow,
): (CheckedWork & { number: number }) | null {
  const submission = getAcceptedSubmission(control, id);
  if (!submission?.base_commit || !submission.head_commit) return null;
  const { base_commit: base, head_commit: head, number } = submission;
  return { title, base, head, leasedAt, number, otherHeads: listOtherHeads(control, submission) };
}

/** What the owner has to know of the branch of work that has passed, before merging it by hand. */
export async function lookAtBranch(
  { stores, mirrors }: ServiceContext,
  id: string,
): Promise<Pick<DaemonOutput<'workOrders.submission'>, 'branchMove' | 'comesAlong' | 'outdated'>> {
  const { order, site } = requireOrder(stores.workspace, id);
  const code = await codeOf(stores, site);
  if (order.status !== 'pr_open' || !code) return {};
  // Read only here, since the places that it knows take some memory.
  const { outdatedPrice } = await import('../outdated-price.ts');
  const outdated = outdatedPrice(order, factsForClaims(stores.workspace, site.site_uid, OWNER_CALLER));
  const told = outdated === null ? {} : { outdated };
  try {
    const mirror = await mirrors.follow(code);
    const base = await baseOfWork(mirror, getSiteVerification(stores.control, site.site_uid));
    const into = (await pushedCommit(mirror, code, pushedBase(base))) ?? base.commit;
    const branchMove = await branchMoveOf(mirror, order);
    const work = checkedWork(stores.control, order);
    const commits = work && into ? await commitsBelow(mirror, into, [work]) : [];
    return {
      ...told,
      ...(branchMove && { branchMove }),
      ...(commits.length > 0 && { comesAlong: commits }),
    };
  } catch (error) {
    if (error instanceof AppError) return { ...told, branchMove: 'unknown' };
    throw error;
  }
}

/**
 * Whether the branch of an order has left the commit that was checked, be it here or where it was pushed to; null where it
 * hasn't. Whoever merges such a branch by hand ships what nobody has looked at.
 */
export async function branchMoveOf(
  mirror: Mirror,
  { branch_name: branch, commit_sha: checked, pr_url: prUrl }: WorkOrderRow,
): Promise<BranchMove | null> {
  // Work from before the site had a repository was checked at no commit.
  if (checked === null) return null;
  const branches = branch ? [OWN_BRANCHES + branch, PUSHED_BRANCHES + branch] : [];
  const names = [...branches, ...pullRefsOf(prUrl)];
  const refs = await readRefs(mirror);
  const tips = refs.filter(({ name }) => names.includes(name));
  if (tips.some(({ commit }) => commit !== checked)) return 'moved';
  const isUnread = mirror.origin instanceof AppError || names.some((name) => mirror.damaged.includes(name));
  if (isUnread) return 'unknown';
  const isThere = names.length === 0 || tips.length > 0 || (await isKeptAsChecked(mirror, refs, checked));
  return isThere ? null : 'gone';
}

/**
 * Branches are mostly deleted once another one holds their work. It may hold more than was checked, unless it ends there
 * or has merged that very commit.
 */
async function isKeptAsChecked(mirror: GitPlace, refs: readonly Ref[], checked: string): Promise<boolean> {
  if (refs.some(({ commit }) => commit === checked)) return true;
  const merges = await tryGit(mirror, ['log', '--all', '--merges', '--format=%P', `^${checked}`]);
  return (merges ?? '').split('\n').some((parents) => parents.split(' ').slice(1).includes(checked));
}

/** What lies below checked work and isn't on the commit that this is merged into, whoever put it there. */
export async function commitsBelow(
  mirror: GitPlace,
  into: string,
  works: readonly CheckedWork[],
): Promise<string[]> {
  const lines = async (...args: string[]) => (await askGit(mirror, args)).split('\n').filter(Boolean);
  const listed = await lines('log', '--format=%H%x00%h %s', ...works.map(({ base }) => base), '--not', into);
  const below = new Map(listed.map((line) => line.split('\0') as [commit: string, shown: string]));
  // One work can have been begun on another.
  for (const { base, head } of works.filter((work) => below.has(work.head))) {
    for (const commit of await lines('rev-list', head, `^${base}`)) below.delete(commit);
  }
  const commits = Array.from(below.values(), (shown) => cutText(inOneLine(shown), 120));
  const more = commits.length > MOST_NAMED ? [`and ${commits.length - MOST_NAMED} more`] : [];
  return [...commits.slice(0, MOST_NAMED), ...more];
}
