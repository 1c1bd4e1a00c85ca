/** What git is asked for the refs of a repository. */
export const LIST_REFS = [
  'for-each-ref',
  '--format=%(refname)%00%(objectname)%00%(*objectname)%00%(symref)',
] as const;

export interface Ref {
  /** Whole, such as "refs/heads/main". */
  name: string;
  commit: string;
  /** The ref that this one is only another name for, as HEAD is; empty for all others. */
  target: string;
}

/** What sites are mostly deployed from. What was pushed comes before what may be on this computer only. */
const DEPLOY_BRANCHES = ['remotes/origin/main', 'remotes/origin/master', 'heads/main', 'heads/master'];

export function refsIn(answer: string): Ref[] {
  return answer
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [name = '', object = '', tagged = '', target = ''] = line.split('\0');
      return { name, commit: tagged || object, target };
    });
}

/** The branch that the site is deployed from, as far as the repository tells. */
export function deployRefOf(refs: Ref[]): Ref | undefined {
  const named = (name: string | undefined) => refs.find((ref) => ref.name === name);
  const candidates = DEPLOY_BRANCHES.flatMap((branch) => named(`refs/${branch}`) ?? []);
  const branches = refs.filter(({ name }) => name.startsWith('refs/heads/'));
  const onlyOne = branches.length === 1 ? branches[0] : undefined;
  return named(named('refs/remotes/origin/HEAD')?.target) ?? candidates[0] ?? onlyOne;
}
