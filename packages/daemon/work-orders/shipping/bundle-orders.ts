import { posix } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import type { PublishPolicy, SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import type { BranchMove, ReleaseBundle } from '#shared/daemon-registry/outputs/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainDate } from '#shared/plain-date.ts';
import { inOneLine } from '#shared/unseen-characters.ts';
import { askOrigin, remoteAddress } from '../../repositories/ask-origin.ts';
import { GitFailure } from '../../repositories/git-failure.ts';
import { askGit, type GitPlace } from '../../repositories/git-process.ts';
import type { Mirror } from '../../repositories/mirrors.ts';
import { openRepository, withAccessTo } from '../../repositories/open-repository.ts';
import { commitsIn, OWN_BRANCHES, PUSHED_BRANCHES, readRefs } from '../../repositories/refs.ts';
import { codeOf, type SiteCode } from '../../repositories/site-code.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import { githubRepository } from '../../sources/github/ask-github.ts';
import { OVER } from '../order-acts.ts';
import { baseOfWork, branchOf, pushedBase } from '../repository/base-branch.ts';
import { assertOriginHeard } from '../repository/submitted-change.ts';
import { requireOrderOf } from '../require-order.ts';
import { branchMoveOf, checkedWork, comingAlong } from './checked-branches.ts';
import { exportBrief } from './export-brief.ts';
import { mergeOrders } from './merge-orders.ts';

/** Of a host's own words, and of the names of files, in characters. */
const LONGEST_QUOTE = 600;
const PUSH_MS = 120_000;

type Input = DaemonInput<'workOrders.bundlePr'>;

interface Release {
  site: SiteRow;
  orders: readonly WorkOrderRow[];
  branchName: string;
  isTrial: boolean;
}

/** Gathers orders into one release, shipped as the site ships its changes. Unless told otherwise, only says what it would do. */
export async function bundleOrders(service: ServiceContext, input: Input): Promise<ReleaseBundle> {
  const { stores } = service;
  const { dryRun = true } = input;
  const site = requireSite(stores.workspace, input);
  const today = dayOfSite(site, new Date());
  const publishPolicy = site.repo_path === null ? 'brief-only' : site.publish_policy;
  const orders = ordersToShip({ stores }, site, input.workOrderIds, publishPolicy);
  const release = { site, orders, branchName: `seo/release-${today}`, isTrial: dryRun };
  const notes =
    publishPolicy === 'brief-only'
      ? writeBriefs({ stores }, release)
      : await ship(service, release, publishPolicy, input.baseBranch);
  return {
    siteUid: site.site_uid,
    branchName: release.branchName,
    title:
      input.title?.trim() || `Release of ${plainDate(today)}: ${orders.map(({ title }) => title).join(', ')}`,
    workOrderIds: orders.map(({ id }) => id),
    publishPolicy,
    dryRun,
    // Nobody has signed in to a code host here, so the owner opens it.
    prUrl: null,
    release: null,
    notes,
  };
}

/** Each exactly once, as they were chosen. */
function ordersToShip(
  { stores }: Stored,
  site: SiteRow,
  ids: readonly string[],
  policy: PublishPolicy,
): WorkOrderRow[] {
  const orders = [...new Set(ids)].map((id) => requireOrderOf(stores.workspace, site, id));
  if (orders.length === 0) throw new AppError('invalid_input', 'Choose the Work Orders to ship.');
  const isReady = (order: WorkOrderRow) =>
    policy === 'brief-only'
      ? !OVER.includes(order.status)
      : order.status === 'pr_open' && checkedWork(stores.control, order) !== null;
  const early = orders.filter((order) => !isReady(order));
  if (early.length === 0) return orders;
  const titles = early.map(({ title }) => `“${title}”`).join(', ');
  throw new AppError(
    'conflict',
    `Not ready to be shipped: ${titles}.`,
    { reason: 'not_ready', ids: early.map(({ id }) => id) },
    'Ship Work Orders whose submission has passed its checks and that are not merged yet.',
  );
}

function writeBriefs({ stores }: Stored, { orders, isTrial }: Release): string {
  const count = `${orders.length} ${orders.length === 1 ? 'brief' : 'briefs'}`;
  if (isTrial) return `Writes ${count}. No code is changed.`;
  const files = orders.map(({ id }) => exportBrief({ stores }, { id }, OWNER_CALLER).filePath);
  return `Wrote ${count}: ${files.join(', ')}`;
}

async function ship(
  { stores, mirrors }: ServiceContext,
  { site, orders, branchName, isTrial }: Release,
  policy: Exclude<PublishPolicy, 'brief-only'>,
  baseBranch: string | undefined,
): Promise<string> {
  const code = codeOf(stores.control, site)!;
  const settings = getSiteVerification(stores.control, site.site_uid);
  const mirror = await mirrors.follow(code);
  const base = await baseOfWork(mirror, {
    ...settings,
    baseBranch: baseBranch?.trim() || settings.baseBranch,
  });
  if (!base.commit) {
    throw new AppError(
      'conflict',
      "The base branch can't be found in the site's repository.",
      { reason: 'no_base_branch' },
      "Name it under Agent builds in the site's settings.",
    );
  }
  const pushes = policy !== 'local';
  const origin = pushes ? await remoteAddress(code) : null;
  if (pushes && !origin) {
    throw new AppError(
      'conflict',
      "The site's repository was never pushed anywhere, so there is nowhere to ship to.",
      { reason: 'no_remote' },
      'Add a remote named "origin", then take the code folder out of the site\'s settings, save, and choose it again. Or merge the branches yourself and mark the Work Orders as merged.',
    );
  }
  await assertNewBranch(mirror, branchName, pushes ? PUSHED_BRANCHES : OWN_BRANCHES);
  const into = branchOf(base.ref);
  const start = pushes ? await pushedStart(mirror, base.ref, base.commit) : base.commit;
  const works = orders.map((order) => checkedWork(stores.control, order)!);
  // Before git is asked anything else of the work: only this says so where the repository no longer holds it.
  const merged = await mergeOrders(mirror, code, start, works);
  const { commits, isPushed } = await comingAlong(mirror, into, works, start);
  const along = [
    ...(mirror.origin instanceof AppError
      ? [`Nobody can tell all that comes along. ${mirror.origin.message} ${mirror.origin.next ?? ''}`.trim()]
      : []),
    ...(commits.length > 0
      ? [`These commits come along, which are not on ${isPushed ? 'the pushed ' : ''}${into}:`, ...commits]
      : []),
  ];
  const what = `${orders.length} Work ${orders.length === 1 ? 'Order' : 'Orders'} into ${branchName}, from ${into}`;
  if (isTrial) {
    const then = pushes ? ' and pushes the branch' : '. The branch stays on this computer';
    const moved: string[] = [];
    for (const order of orders) moved.push(...toldOf(order.title, await branchMoveOf(mirror, order)));
    return [`Merges ${what}${then}. Nothing has been changed yet.`, ...moved, ...along].join('\n');
  }
  if (!pushes) {
    await bringHome(mirror, code, branchName, merged);
    return [`Merged ${what}. The branch is on this computer.`, ...along].join('\n');
  }
  const leftBehind = await lfsFilesToSend(mirror, merged);
  await push(mirror, code, branchName, merged);
  const host = githubRepository(origin!);
  const ask = host
    ? `Open the pull request at https://github.com/${host}/compare/${into}...${branchName}?expand=1`
    : 'Open the pull request where the repository is hosted.';
  const done = `Merged ${what}, and pushed it.${policy === 'pull-request' ? ` ${ask}` : ''}`;
  const unsent =
    leftBehind.length > 0
      ? [
          `Git LFS keeps these files, and the host may lack them: ${cutText(inOneLine(leftBehind.join(', ')), LONGEST_QUOTE)}. \`git lfs push origin ${works.map(({ head }) => head).join(' ')}\` in the code folder sends them.`,
        ]
      : [];
  return [done, ...unsent, ...along].join('\n');
}

/**
 * Where a release begins that is pushed: not from the base branch of this computer, to which an agent can commit at any
 * moment, also between a trial and its release.
 */
async function pushedStart(mirror: Mirror, ref: string | null, own: string): Promise<string> {
  const name = pushedBase({ ref });
  const pushed = (await commitsIn(mirror, [name])).get(name);
  if (pushed) return pushed;
  assertOriginHeard(mirror);
  // Some hosts let in only the owner, who is asked for a password once the release is pushed.
  if (mirror.origin !== 'asked') return own;
  throw new AppError(
    'conflict',
    `The place that the site's repository is pushed to has no branch ${branchOf(ref)}, which the release would begin from.`,
    { reason: 'base_not_pushed' },
    "Push it first, then ship the release again. If it has another name there, enter that under Agent builds in the site's settings.",
  );
}

/** The release takes the commits that were checked, and the owner may take it for what the branches hold now. */
function toldOf(title: string, move: BranchMove | null): string[] {
  if (!move) return [];
  const branch = `branch of “${title}”`;
  const told = {
    moved: `The ${branch} no longer stands at the checked commit.`,
    gone: `The ${branch} is gone.`,
    unknown: `Nobody can tell whether the ${branch} still stands at the checked commit.`,
  };
  return [`${told[move]} The release takes what was checked.`];
}

async function assertNewBranch(mirror: GitPlace, branch: string, kind: string): Promise<void> {
  const branches = new Set((await readRefs(mirror)).map(({ name }) => name));
  // Where git keeps the branch "seo", there is no room for "seo/release".
  const taken = [branch, posix.dirname(branch)].find((name) => branches.has(kind + name));
  if (taken === undefined) return;
  throw new AppError(
    'conflict',
    `There is already a branch ${taken}.`,
    { reason: 'branch_exists', branch: taken },
    taken === branch
      ? 'Once it is merged, delete it. One release a day has a branch of its own.'
      : `Rename it first: a release gets the branch ${branch}.`,
  );
}

/**
 * The files that Git LFS keeps, of commits that the host may not know yet. They aren't sent from here: Git LFS would go by
 * settings that an agent can write.
 */
async function lfsFilesToSend(mirror: GitPlace, commit: string): Promise<string[]> {
  const paths = await askGit(mirror, [
    ...['log', '--format=', '--name-only', '-z', '--no-renames', '--diff-filter=d'],
    // What git has in place of such a file.
    ...['-G^oid sha256:', commit, '--not', '--remotes=origin'],
  ]);
  return [...new Set(paths.split('\0').filter(Boolean))];
}

/** Makes the branch in the owner's code folder, and only where there is none. */
async function bringHome(mirror: GitPlace, code: SiteCode, branch: string, commit: string): Promise<void> {
  using own = await openRepository(code);
  await askGit(withAccessTo(own, mirror), pushing(branch, commit, own.place.folder));
}

async function push(mirror: GitPlace, code: SiteCode, branch: string, commit: string): Promise<void> {
  try {
    await askOrigin(mirror, code, 'push', pushing(branch, commit, 'origin'), { longestMs: PUSH_MS });
  } catch (error) {
    if (!(error instanceof GitFailure)) throw error;
    const words = wordsOfHost(error.said);
    const refusal = "The place that the site's repository is pushed to did not accept it";
    throw new AppError(
      'provider_unavailable',
      words ? `${refusal}. It says: “${words}”` : `${refusal}.`,
      { reason: 'remote_refused' },
      words
        ? 'Settle that there, then ship the release again.'
        : 'Try `git push` in the code folder, which says what is wrong.',
    );
  }
}

/** Only where there is no such branch yet. */
function pushing(branch: string, commit: string, to: string): string[] {
  const ref = OWN_BRANCHES + branch;
  return ['push', '--quiet', `--force-with-lease=${ref}:`, to, `${commit}:${ref}`];
}

/** Git marks what the other side says. Everything else of its own words can quote private files. */
function wordsOfHost(said: string): string {
  const text = stripVTControlCharacters(said);
  const words =
    text.match(/(?<=^remote:).*[\p{L}\d].*/gmu) ??
    // Many rules give no other reason than that.
    text.match(/(?<=^ ! \[remote rejected\] .*\().+(?=\)$)/gm) ??
    [];
  return cutText(inOneLine(words.join(' ')), LONGEST_QUOTE);
}
