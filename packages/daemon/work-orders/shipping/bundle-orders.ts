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
import { codeOf } from '../../repositories/note-code.ts';
import { openRepository, withAccessTo } from '../../repositories/open-repository.ts';
import { OWN_BRANCHES, PUSHED_BRANCHES, readRefs } from '../../repositories/refs.ts';
import type { SiteCode } from '../../repositories/site-code.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import { githubRepository } from '../../sources/github/ask-github.ts';
import { OVER } from '../order-acts.ts';
import { type CheckedWork, mergeOrders } from '../repository/merge-orders.ts';
import { inWords, type ReleaseStart, releaseStart } from '../repository/release-start.ts';
import { requireOrderOf } from '../require-order.ts';
import { assertClaimsStand } from './assert-claims-stand.ts';
import { branchMoveOf, checkedWork, commitsBelow } from './checked-branches.ts';
import { exportBrief } from './export-brief.ts';
import { nameInRelease } from './release-label.ts';

/** Of a host's own words, and of the names of files, in characters. */
const LONGEST_QUOTE = 600;
const PUSH_MS = 120_000;
const MERGED_BEFORE =
  'Mark it as merged. If it should come back, or was changed since, choose “Make ready again” and have an agent do it on a new branch.';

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
  const { shipped, notes } =
    publishPolicy === 'brief-only'
      ? { shipped: orders, notes: writeBriefs({ stores }, release) }
      : await ship(service, release, publishPolicy, input.baseBranch);
  return {
    siteUid: site.site_uid,
    branchName: release.branchName,
    title: input.title?.trim() || `Release of ${plainDate(today)}: ${shipped.map(nameInRelease).join(', ')}`,
    workOrderIds: shipped.map(({ id }) => id),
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
  service: ServiceContext,
  { site, orders, branchName, isTrial }: Release,
  policy: Exclude<PublishPolicy, 'brief-only'>,
  baseBranch: string | undefined,
): Promise<{ shipped: readonly WorkOrderRow[]; notes: string }> {
  const { control } = service.stores;
  const code = (await codeOf(service.stores, site))!;
  const settings = getSiteVerification(control, site.site_uid);
  const origin = policy === 'local' ? null : await addressToShipTo(code);
  const mirror = await service.mirrors.follow(code);
  await assertNewBranch(mirror, branchName, origin ? PUSHED_BRANCHES : OWN_BRANCHES);
  const start = await releaseStart(mirror, code, site, {
    ...settings,
    baseBranch: baseBranch?.trim() || settings.baseBranch,
  });
  // One can have been begun on another.
  const works = orders
    .map((order) => ({ order, ...checkedWork(control, order)! }))
    .sort((one, other) => one.number - other.number);
  const steps = await mergeOrders(mirror, code, start, works);
  const shipped = orders.filter((order) => steps.some((step) => step.order === order));
  if (shipped.length === 0) throw nothingLeft(orders);
  await assertClaimsStand(service, site, mirror, steps);
  const merged = steps.at(-1)!.after;
  const mergedBefore = orders.filter((order) => !shipped.includes(order));
  const behind = await leftBehind(mirror, start, steps, mergedBefore);
  const told = (...lines: string[]) => ({ shipped, notes: [...lines, ...behind].join('\n') });
  const what = `${shipped.length} Work ${shipped.length === 1 ? 'Order' : 'Orders'} into ${branchName}, from ${start.branch}`;
  if (isTrial) {
    const then = origin ? ' and pushes the branch' : '. The branch stays on this computer';
    const moved: string[] = [];
    for (const order of shipped) moved.push(...toldOf(order.title, await branchMoveOf(mirror, order)));
    return told(`Merges ${what}${then}. Nothing has been changed yet.`, ...moved);
  }
  if (!origin) {
    await bringHome(mirror, code, branchName, merged);
    return told(`Merged ${what}. The branch is on this computer.`);
  }
  const unsent = await lfsFilesToSend(mirror, merged, steps);
  await push(mirror, code, branchName, merged);
  const host = githubRepository(origin);
  const ask = host
    ? `Open the pull request at https://github.com/${host}/compare/${start.branch}...${branchName}?expand=1`
    : 'Open the pull request where the repository is hosted.';
  const done = `Merged ${what}, and pushed it.${policy === 'pull-request' ? ` ${ask}` : ''}`;
  return told(done, ...unsent);
}

async function addressToShipTo(code: SiteCode): Promise<string> {
  const address = await remoteAddress(code);
  if (address) return address;
  throw new AppError(
    'conflict',
    "The site's repository was never pushed anywhere, so there is nowhere to ship to.",
    { reason: 'no_remote' },
    'Add a remote named "origin", then take the code folder out of the site\'s settings, save, and choose it again. Or merge the branches yourself and mark the Work Orders as merged.',
  );
}

/** An empty release would only take the day's branch name. */
function nothingLeft(orders: readonly WorkOrderRow[]): AppError {
  return new AppError(
    'conflict',
    'What you chose was merged before, so nothing is left to release.',
    { reason: 'merged_before', ids: orders.map(({ id }) => id) },
    MERGED_BEFORE,
  );
}

/** What somebody may miss in the release, as it is on this computer or where that one is pushed to. */
async function leftBehind(
  mirror: Mirror,
  start: ReleaseStart,
  works: readonly CheckedWork[],
  mergedBefore: readonly WorkOrderRow[],
): Promise<string[]> {
  const { origin } = mirror;
  const commits = await commitsBelow(mirror, start.commit, works);
  return [
    ...mergedBefore.map(({ title }) => `“${title}” was merged before and is left out. ${MERGED_BEFORE}`),
    ...(start.isPushed && origin instanceof AppError
      ? [
          `It begins from ${start.branch} as that was fetched last. ${origin.message} ${origin.next ?? ''}`.trim(),
        ]
      : []),
    ...(commits.length > 0
      ? [
          `These commits lie below the work and stay behind, as they are not on ${inWords(start)}:`,
          ...commits,
        ]
      : []),
  ];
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
async function lfsFilesToSend(
  mirror: GitPlace,
  commit: string,
  works: readonly CheckedWork[],
): Promise<string[]> {
  const answer = await askGit(mirror, [
    ...['log', '--format=', '--name-only', '-z', '--no-renames', '--diff-filter=d'],
    // What git has in place of such a file.
    ...['-G^oid sha256:', commit, '--not', '--remotes=origin'],
  ]);
  const paths = [...new Set(answer.split('\0').filter(Boolean))];
  if (paths.length === 0) return [];
  return [
    `Git LFS keeps these files, and the host may lack them: ${cutText(inOneLine(paths.join(', ')), LONGEST_QUOTE)}. \`git lfs push origin ${works.map(({ head }) => head).join(' ')}\` in the code folder sends them.`,
  ];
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
    // All else that can be wrong has a name of its own.
    if (!words && error.reason !== 'remote_unreadable') throw error;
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
  return [
    // Newer versions of git spell them out, and what a host says is cleaned of them here.
    ...['-c', 'sideband.allowControlCharacters=true'],
    ...['push', '--quiet', `--force-with-lease=${ref}:`, to, `${commit}:${ref}`],
  ];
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
