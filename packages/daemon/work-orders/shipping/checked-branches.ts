import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import {
  getAcceptedSubmission,
  type WorkOrderSubmissionRow,
} from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { BranchMove } from '#shared/daemon-registry/outputs/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { inOneLine } from '#shared/unseen-characters.ts';
import { connectRemote } from '../../repositories/connect-remote.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit } from '../../repositories/git-process.ts';
import { openRepository } from '../../repositories/open-repository.ts';
import { LIST_REFS, type Ref, refsIn } from '../../repositories/refs.ts';
import { ASKS_NOBODY, runGit, tryGit } from '../../repositories/run-git.ts';
import { codeOf, type SiteCode } from '../../repositories/site-code.ts';
import type { Stored } from '../../service-context.ts';
import { baseOfWork, branchOf } from '../repository/base-branch.ts';
import { commitOf } from '../repository/submitted-change.ts';
import { requireOrder } from '../require-order.ts';

/** The owner waits for it, and what was fetched last tells nearly as much. */
const LONGEST_MS = 10_000;
const FETCHED = 'refs/remotes/origin/';
const MOST_NAMED = 10;

type Checked = Pick<WorkOrderRow, 'id' | 'branch_name' | 'commit_sha' | 'pr_url'>;

/** The branches that tell what a merge of checked work would bring. */
export interface Branches {
  own: readonly Ref[];
  /** By the names that they have where they were pushed to. Null where there is no "origin". */
  pushed: readonly Ref[] | null;
}

/** What the owner has to know of the branch of work that has passed, before merging it by hand. */
export async function lookAtBranch(
  { stores }: Stored,
  id: string,
): Promise<Pick<DaemonOutput<'workOrders.submission'>, 'branchMove' | 'comesAlong'>> {
  const { order, site } = requireOrder(stores.workspace, id);
  const code = codeOf(stores.control, site);
  if (order.status !== 'pr_open' || !code) return {};
  const found: Awaited<ReturnType<typeof lookAtBranch>> = {};
  try {
    const { ref } = await baseOfWork(code, getSiteVerification(stores.control, site.site_uid));
    const branches = await readBranches(code, branchOf(ref), [order]);
    const move = (await movedBranches(code, branches, [order])).get(id);
    if (move) found.branchMove = move;
    const work = getAcceptedSubmission(stores.control, id);
    const along = await comingAlong(code, branches, branchOf(ref), work ? [work] : []);
    if (along.length > 0) found.comesAlong = along;
  } catch (error) {
    if (!(error instanceof GitFailure)) throw error;
  }
  return found;
}

/** "Origin" is asked once for all of them, as it is now. */
export async function readBranches(
  code: SiteCode,
  into: string | null,
  orders: readonly Checked[],
): Promise<Branches> {
  const names = [`refs/heads/${into}`, ...orders.flatMap(pushedRefs)];
  const [refs, pushed] = await Promise.all([runGit(code, ...LIST_REFS), askOrigin(code, names)]);
  const own = refsIn(refs);
  if (pushed !== undefined) return { own, pushed };
  const fetched = own.filter(({ name }) => name.startsWith(FETCHED));
  return { own, pushed: fetched.map((ref) => ({ ...ref, name: ref.name.replace(FETCHED, 'refs/heads/') })) };
}

/** Null where there is no "origin", undefined where it doesn't answer. */
async function askOrigin(code: SiteCode, names: readonly string[]): Promise<Ref[] | null | undefined> {
  try {
    using opened = await openRepository(code);
    using remote = await connectRemote(opened, code);
    const place = { ...remote.place, env: { ...remote.place.env, ...ASKS_NOBODY } };
    const answer = await askGit(place, ['ls-remote', '--quiet', 'origin', ...names], LONGEST_MS);
    return answer
      .split('\n')
      .filter(Boolean)
      .map((line) => {
        const [commit = '', name = ''] = line.split('\t');
        return { name, commit, target: '' };
      });
  } catch (error) {
    if (error instanceof AppError) return error.details.reason === 'no_remote' ? null : undefined;
    throw error;
  }
}

/** The branch of an order, and its pull request, which a code host keeps when the branch is deleted. */
function pushedRefs({ branch_name: branch, pr_url: prUrl }: Checked): string[] {
  const [, number] = /\/pull\/(\d+)/.exec(prUrl ?? '') ?? [];
  return [...(branch ? [`refs/heads/${branch}`] : []), ...(number ? [`refs/pull/${number}/head`] : [])];
}

/**
 * The orders whose branch no longer stands at the commit that was checked, be it here or where it was pushed to. Whoever
 * merges such a branch by hand ships what nobody has looked at.
 */
export async function movedBranches(
  code: SiteCode,
  { own, pushed }: Branches,
  orders: readonly Checked[],
): Promise<ReadonlyMap<string, BranchMove>> {
  const moved = new Map<string, BranchMove>();
  for (const order of orders) {
    const names = pushedRefs(order);
    // Work from before the site had a repository was checked at no commit.
    if (names.length === 0 || order.commit_sha === null) continue;
    const tips = [
      ...own.filter(({ name }) => name === `refs/heads/${order.branch_name}`),
      ...(pushed ?? []).filter(({ name }) => names.includes(name)),
    ];
    if (tips.some(({ commit }) => commit !== order.commit_sha)) moved.set(order.id, 'moved');
    else if (tips.length === 0 && !(await isKeptAsChecked(code, own, order))) moved.set(order.id, 'gone');
  }
  return moved;
}

/**
 * Branches are mostly deleted once another one holds their work. It may hold more than was checked, unless it ends there
 * or has merged that very commit.
 */
async function isKeptAsChecked(
  code: SiteCode,
  own: readonly Ref[],
  { branch_name: branch, commit_sha: checked }: Checked,
): Promise<boolean> {
  if (own.some(({ name, commit }) => commit === checked && name !== FETCHED + branch)) return true;
  const merges = await tryGit(code, 'log', '--all', '--merges', '--format=%P', `^${checked}`);
  return (merges ?? '').split('\n').some((parents) => parents.split(' ').slice(1).includes(checked!));
}

/**
 * What lies below the checked work and on this computer's base branch only, whoever put it there: a merge takes it along,
 * also where it was pushed as another branch, to be looked at.
 */
export async function comingAlong(
  code: SiteCode,
  { own, pushed }: Branches,
  into: string | null,
  works: readonly Pick<WorkOrderSubmissionRow, 'base_commit' | 'head_commit'>[],
  ...onto: string[]
): Promise<string[]> {
  // An agent can have moved the base branch of this computer while it took the order, and back.
  const bases = [...onto, ...works.flatMap(({ base_commit }) => base_commit ?? [])];
  if (bases.length === 0 || !pushed) return [];
  const lines = async (...args: string[]) => (await runGit(code, ...args)).split('\n').filter(Boolean);
  // What was fetched last may have been taken back there since.
  const now = pushed.find(({ name }) => name === `refs/heads/${into}`);
  const known =
    (now && (await commitOf(code, now.commit))) ??
    own.find(({ name }) => name === FETCHED + into)?.commit ??
    '--remotes=origin';
  const below = await lines('log', '--format=%H%x00%h %s', ...bases, '--not', known);
  // The work itself can lie on the base branch.
  const checked = new Set<string>();
  for (const { base_commit: from, head_commit: to } of below.length > 0 ? works : []) {
    if (from && to) for (const commit of await lines('rev-list', to, `^${from}`)) checked.add(commit);
  }
  const commits = below.flatMap((line) => {
    const [commit = '', shown = ''] = line.split('\0');
    return checked.has(commit) ? [] : cutText(inOneLine(shown), 120);
  });
  const more = commits.length > MOST_NAMED ? [`and ${commits.length - MOST_NAMED} more`] : [];
  return [...commits.slice(0, MOST_NAMED), ...more];
}
