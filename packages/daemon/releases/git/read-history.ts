import type { GitScan } from '#shared/daemon-registry/release-proposals.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { GitFailure, type GitProblem } from '../../repositories/git-failure.ts';
import { askGit } from '../../repositories/git-process.ts';
import { openRepository } from '../../repositories/open-repository.ts';
import { deployRefOf, isPartOf, readRefs } from '../../repositories/refs.ts';
import type { SiteCode } from '../../repositories/site-code.ts';

export interface GitCommit {
  sha: string;
  /** When it came onto the branch. */
  at: Date;
  subject: string;
  /** The paths that it changed, from the site's own folder on. */
  files: string[];
}

export interface GitHistory {
  deployRef: string;
  headCommit: string;
  /** Oldest first. A merge stands for all that it brought. */
  commits: GitCommit[];
  /** The commit before the first one; null when none before it was read. */
  base: string | null;
  /** Whether it begins after the commit that was asked for, and not at a time. */
  isAfterCommit: boolean;
  /** Which of the earlier commits that were asked about come before it. */
  earlier: string[];
  /** Names of tags, by the commits that they are on. */
  tags: Map<string, string>;
  /** What lies at the top of the site's folder now. */
  topLevel: string[];
  packageJson: string | null;
}

export type UnreadHistory = { outcome: Exclude<GitScan['outcome'], 'ok'>; reason: string | null };

export interface HistoryWanted {
  code: SiteCode;
  /** Where the site lies in a repository that holds other things too. */
  folder: string | null;
  /** The commit after which it begins, if that is in the history. */
  after: string | null;
  /** Otherwise, no commit from before then. */
  since: Date;
  /** Commits that may come before it. */
  maybeEarlier: readonly string[];
}

const MOST_COMMITS = 1_000;
/** As git lists a history by itself. People set it to leave out files of merges, or to follow one file through its names. */
const USUAL_LOG = [
  'log.diffMerges=separate',
  'log.follow=false',
  'log.showRoot=true',
  'i18n.logOutputEncoding=UTF-8',
].flatMap((set) => ['-c', set]);

const OUTCOMES: Partial<Record<GitProblem, UnreadHistory['outcome']>> = {
  folder_gone: 'repo_missing',
  no_repository: 'not_a_repo',
};

export async function readHistory(wanted: HistoryWanted): Promise<GitHistory | UnreadHistory> {
  try {
    return await read(wanted);
  } catch (error) {
    if (!(error instanceof GitFailure)) return { outcome: 'unreadable', reason: plainErrorMessage(error) };
    return { outcome: OUTCOMES[error.reason] ?? 'unreadable', reason: `${error.message} ${error.next}` };
  }
}

async function read(wanted: HistoryWanted): Promise<GitHistory | UnreadHistory> {
  const { code, folder, after, since, maybeEarlier } = wanted;
  using repository = await openRepository(code);
  const git = (...args: string[]) => askGit(repository.place, args);
  const refs = await readRefs(repository.place);
  const ref = deployRefOf(refs);
  if (!ref) {
    const reason =
      refs.length === 0 ? 'It has no commits yet.' : 'None of its branches is called main or master.';
    return { outcome: 'no_deploy_branch', reason };
  }
  const isKnown = after !== null && (await isPartOf(repository.place, after, ref.name));
  const log = await git(
    ...USUAL_LOG,
    'log',
    ...['--first-parent', '-m', '--name-only', '--no-renames', '--no-ext-diff', '--no-textconv', '-z'],
    ...(folder ? [`--relative=${folder}`] : []),
    '--format=%x01%H%x00%ct%x00%s',
    // One more tells what the oldest one came after.
    `--max-count=${MOST_COMMITS + 1}`,
    ...(isKnown ? [`^${after}`] : [`--since=${since.toISOString()}`]),
    ref.name,
    '--',
    ...(folder ? [folder] : []),
  );
  const commits = commitsIn(log);
  const before = commits.length > MOST_COMMITS ? commits.shift()!.sha : null;
  const earlier: string[] = [];
  if (isKnown) {
    for (const commit of maybeEarlier) {
      if (await isPartOf(repository.place, commit, after)) earlier.push(commit);
    }
  }
  const top = `${ref.name}:${folder ?? ''}`;
  const topLevel = (await git('ls-tree', '--name-only', '-z', top)).split('\0').filter(Boolean);
  const hasPackage = topLevel.includes('package.json');
  return {
    deployRef: ref.name.replace(/^refs\/(heads|remotes)\//, ''),
    headCommit: ref.commit,
    commits,
    base: before ?? (isKnown ? after : null),
    isAfterCommit: isKnown,
    earlier,
    tags: new Map(
      refs.flatMap(({ name, commit }) => (name.startsWith('refs/tags/') ? [[commit, name.slice(10)]] : [])),
    ),
    topLevel,
    packageJson: hasPackage
      ? await git('cat-file', 'blob', `${top.replace(/([^:/])$/, '$1/')}package.json`)
      : null,
  };
}

function commitsIn(log: string): GitCommit[] {
  const parts = log.split('\0');
  const commits: GitCommit[] = [];
  while (parts.length > 1) {
    const [mark = '', at = '', subject = ''] = parts.splice(0, 3);
    const next = parts.findIndex((part) => /^\x01[\da-f]{40,64}$/.test(part));
    const files = parts.splice(0, next < 0 ? parts.length : next).map((file) => file.replace(/^\n/, ''));
    commits.push({
      sha: mark.slice(1),
      at: new Date(Number(at) * 1000),
      subject,
      files: files.filter(Boolean),
    });
  }
  return commits.reverse();
}
