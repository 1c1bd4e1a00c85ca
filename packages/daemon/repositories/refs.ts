import { askGit, type GitPlace, tryGit } from './git-process.ts';

/** The branches of the repository itself, and those that "origin" has. */
export const OWN_BRANCHES = 'refs/heads/';
export const PUSHED_BRANCHES = 'refs/remotes/origin/';

export interface Ref {
  /** Whole, such as "refs/heads/main". */
  name: string;
  commit: string;
  /** The ref that this one is only another name for, as HEAD is; empty for all others. */
  target: string;
}

/** What sites are mostly deployed from. What was pushed comes before what may be on this computer only. */
const DEPLOY_BRANCHES = ['remotes/origin/main', 'remotes/origin/master', 'heads/main', 'heads/master'];

export async function readRefs(place: GitPlace): Promise<Ref[]> {
  const format = '--format=%(refname)%00%(objectname)%00%(*objectname)%00%(symref)';
  return (await askGit(place, ['for-each-ref', format]))
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [name = '', object = '', tagged = '', target = ''] = line.split('\0');
      return { name, commit: tagged || object, target };
    });
}

/** The whole names of those commits that a repository has, by the names that were given. */
export async function commitsIn(
  place: GitPlace,
  names: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  if (names.length === 0) return new Map();
  const lines = names.map((name) => `${name}^{commit}\n`).join('');
  const answer = await askGit(place, ['cat-file', '--batch-check=%(objectname)'], { input: lines });
  const found = answer.split('\n').map((line, at) => [names[at], line] as const);
  return new Map(found.filter((pair): pair is [string, string] => /^[\da-f]+$/.test(pair[1])));
}

/** Whether a history has a commit in it, or ends there. */
export async function isPartOf(place: GitPlace, commit: string, history: string): Promise<boolean> {
  return (await tryGit(place, ['merge-base', '--is-ancestor', commit, history])) !== null;
}

/** The branch that the site is deployed from, as far as the repository tells. */
export function deployRefOf(refs: Ref[]): Ref | undefined {
  const named = (name: string | undefined) => refs.find((ref) => ref.name === name);
  const candidates = DEPLOY_BRANCHES.flatMap((branch) => named(`refs/${branch}`) ?? []);
  const branches = refs.filter(({ name }) => name.startsWith('refs/heads/'));
  const onlyOne = branches.length === 1 ? branches[0] : undefined;
  return named(named('refs/remotes/origin/HEAD')?.target) ?? candidates[0] ?? onlyOne;
}

/** Where a code host keeps what a pull request would merge, also once its branch is deleted. */
export function pullRefsOf(prUrl: string | null): string[] {
  return Array.from((prUrl ?? '').matchAll(/\/pull\/(\d+)/g), ([, number]) => `refs/pull/${number}/head`);
}
