import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { askOrigin } from './ask-origin.ts';
import { GitFailure, type GitProblem } from './git-failure.ts';
import { askGit, type GitPlace, tryGit } from './git-process.ts';
import { NO_ORIGIN } from './git-settings.ts';
import { openRepository, withAccessTo } from './open-repository.ts';
import { commitsIn, OWN_BRANCHES, PUSHED_BRANCHES, type Ref, readRefs } from './refs.ts';
import type { SiteCode } from './site-code.ts';

/** Commits by the names of the refs that are to lead to them. */
type Refs = ReadonlyMap<string, string>;

/**
 * What the owner has fetched from "origin", so that it isn't downloaded again. Once that has answered, it goes: whoever works
 * in a code folder can have it say anything of the branches there.
 */
const FETCHED = 'refs/fetched/';
/** Nothing stays of a fetch that is cut short, so that of a large site would begin anew for ever. */
const LONGEST_MS = HOUR_MS;
const SETTINGS = [
  // What comes is there as a whole or not at all.
  'transfer.unpackLimit=1',
  // Work that was checked stays when its branch is deleted.
  'gc.pruneExpire=never',
  // Otherwise in a file for each object, twenty times as large.
  'gc.cruftPacks=true',
  'gc.bigPackThreshold=100m',
  'gc.autoDetach=false',
].flatMap((set) => ['-c', set]);
const FETCH = [...SETTINGS, 'fetch', '--quiet', '--no-tags', '--no-write-fetch-head', '--stdin'];
/** The file that says which "origin" the branches in a mirror came from, as `originIn` tells it. */
const CAME_FROM = 'came-from';
/** What git says of a mirror that isn't there, is damaged, or was made by a newer git. */
const UNSOUND: readonly GitProblem[] = [
  'folder_gone',
  'repository_gone',
  'repository_unreadable',
  'git_outdated',
];

/**
 * Gives a mirror the branches that a site's repository has now, and commits that may be on none of them. Answers the names
 * of those that it couldn't take, since they are damaged, or lack what only "origin" has. Git takes all or nothing, so these
 * keep it from the rest, unless that is taken in parts.
 */
export async function fillFromSite(
  mirror: GitPlace,
  code: SiteCode,
  commits: readonly string[],
  inParts: boolean,
): Promise<string[]> {
  using site = await openRepository(code);
  const { folder } = site.place;
  const place = withAccessTo(site, mirror);
  const known = (await soundRefs(mirror, site.objectFormat)).filter(isOwn);
  const shown = refsIn(await askGit(place, ['ls-remote', folder, `${OWN_BRANCHES}*`, `${PUSHED_BRANCHES}*`]));
  const branches = new Map([...shown].filter(([name]) => name.startsWith(OWN_BRANCHES)));
  const fetched = [...shown].flatMap(([name, commit]) => (name.startsWith(PUSHED_BRANCHES) ? [commit] : []));
  assertApart(mirror, branches);
  await drop(mirror, known, (name) => !branches.has(name));
  const here = await commitsIn(mirror, [...commits, ...fetched]);
  const elsewhere = commits.filter((name) => !here.has(name));
  // One that isn't there either would fail the fetch.
  const lost = [...(await commitsIn(site.place, elsewhere)).values()];
  // A line in the repository's list of where its history begins can hide what lies below the work. So that list counts only
  // for what can't be had without it, and where there is no "origin" that knows better.
  const isCutOff = inParts && code.origin === NO_ORIGIN;
  const take = async (refspecs: readonly string[], ...options: string[]): Promise<void> => {
    if (refspecs.length === 0) return;
    const taken = await tryGit(place, [...FETCH, ...options, folder], {
      longestMs: LONGEST_MS,
      input: refspecs.join('\n'),
    });
    if (taken !== null || !inParts || refspecs.length === 1) return;
    const half = Math.ceil(refspecs.length / 2);
    await take(refspecs.slice(0, half), ...options);
    await take(refspecs.slice(half), ...options);
  };
  const wanted = [...lost, ...refspecsOf(lacking(known, branches))];
  if (!inParts && fetched.some((name) => !here.has(name))) wanted.push(`+${PUSHED_BRANCHES}*:${FETCHED}*`);
  await take(wanted, ...(isCutOff ? ['--update-shallow'] : []));
  // A history that is damaged far back, and that nobody else has, is still good to work on.
  for (const depth of isCutOff ? [100, 10, 3] : []) {
    await take(refspecsOf(lacking(await readRefs(mirror), branches)), '--update-shallow', `--depth=${depth}`);
  }
  const after = await readRefs(mirror);
  const damaged = lacking(after, branches);
  // What they were before would hide that they have moved.
  if (inParts) await drop(mirror, after, (name) => damaged.has(name));
  const taken = await commitsIn(mirror, lost);
  return [...damaged.keys(), ...lost.filter((name) => !taken.has(name))];
}

/** Gives a mirror the branches and pull requests that "origin" has now. False where there is no "origin". */
export async function fillFromOrigin(
  mirror: GitPlace,
  code: SiteCode,
  pullRefs: readonly string[],
): Promise<boolean> {
  const list = await askOrigin(mirror, code, 'fetch', ['ls-remote', '--symref', 'origin']);
  const refs = new Map(
    [...refsIn(list ?? '')].flatMap(([name, commit]): [string, string][] => {
      if (pullRefs.includes(name)) return [[name, commit]];
      // A branch "HEAD" or "HEAD/menu", or on some drives "Head", would take the place of what names the site's own.
      const isBranch = name.startsWith(OWN_BRANCHES) && !/^refs\/heads\/HEAD(?:\/|$)/i.test(name);
      return isBranch ? [[name.replace(OWN_BRANCHES, PUSHED_BRANCHES), commit]] : [];
    }),
  );
  assertApart(mirror, refs);
  // Where one is only another name for a ref, git would delete that one.
  const others = (await readRefs(mirror)).filter((ref) => ref.target === '' && !isOwn(ref));
  const known = others.filter(({ name }) => !name.startsWith(FETCHED));
  const cameFrom = join(mirror.folder, CAME_FROM);
  const isSame = !existsSync(cameFrom) || readFileSync(cameFrom, 'utf8') === String(code.origin);
  // Git takes the sign-in page of a hotel's network for an empty repository.
  if (list !== null && refs.size === 0 && known.length > 0 && isSame)
    throw new GitFailure('remote_unreadable');
  await drop(mirror, known, (name) => !refs.has(name));
  const refspecs = refspecsOf(lacking(known, refs));
  if (refspecs.length > 0) {
    await askOrigin(mirror, code, 'fetch', [...FETCH, 'origin'], {
      longestMs: LONGEST_MS,
      input: refspecs.join('\n'),
    });
  }
  await drop(mirror, others, (name) => name.startsWith(FETCHED));
  writeFileSync(cameFrom, String(code.origin));
  const [, main] = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(list ?? '') ?? [];
  if (main) await askGit(mirror, ['symbolic-ref', `${PUSHED_BRANCHES}HEAD`, PUSHED_BRANCHES + main]);
  return list !== null;
}

/** The refs of a mirror. One that git can't read, as after a power cut, or that is of another kind begins anew. */
async function soundRefs(mirror: GitPlace, objectFormat: string): Promise<Ref[]> {
  try {
    const format = askGit(mirror, ['rev-parse', '--show-object-format']);
    const [own, refs] = await Promise.all([format, readRefs(mirror)]);
    if (own.trim() === objectFormat) return refs;
  } catch (error) {
    if (!(error instanceof GitFailure && UNSOUND.includes(error.reason))) throw error;
  }
  rmSync(mirror.folder, { recursive: true, force: true, maxRetries: 3 });
  createPrivateFolder(mirror.folder);
  const kind = ['--bare', '--template=', '--initial-branch=none', `--object-format=${objectFormat}`];
  await askGit(mirror, ['init', '--quiet', ...kind]);
  return [];
}

function isOwn({ name }: Ref): boolean {
  return name.startsWith(OWN_BRANCHES);
}

/**
 * Without what git adds of tags, with a "^" behind their names, and without branches called "refs/…", which git finds where
 * there is no such ref.
 */
function refsIn(list: string): Refs {
  const lines = list.matchAll(/^([\da-f]+)\t(?!refs\/heads\/refs\/)([^^\n]+)$/gim);
  return new Map(Array.from(lines, ([, commit, name]) => [name!, commit!]));
}

/**
 * Refs are files. Where a drive takes capitals for small letters, and so finds HEAD as "head", one would replace another:
 * "Main" would take the place of "main", and so would the folder of "Main/menu".
 */
function assertApart({ folder }: GitPlace, refs: Refs): void {
  if (!existsSync(join(folder, 'head'))) return;
  const files = Array.from(refs.keys(), (name) => ({ name, path: `${name.normalize().toUpperCase()}/` }));
  // What would lie in a folder of a file's name comes right behind that file.
  files.sort((a, b) => (a.path < b.path ? -1 : Number(a.path > b.path)));
  const at = files.findIndex(({ path }, index) => files[index + 1]?.path.startsWith(path));
  if (at === -1) return;
  const [one, other] = files
    .slice(at, at + 2)
    .map(({ name }) => `"${name.replace(/^refs\/(?:heads|remotes)\//, '')}"`);
  throw new AppError(
    'conflict',
    `The branches ${one} and ${other} would replace each other on this computer's drive, which can't tell capitals from small letters, so they are not read.`,
    { reason: 'branches_alike' },
    'Rename one of them.',
  );
}

/** Those that a mirror doesn't have, or has at another commit. */
function lacking(known: readonly Ref[], refs: Refs): Refs {
  const here = new Map(known.map(({ name, commit }) => [name, commit]));
  return new Map([...refs].filter(([name, commit]) => here.get(name) !== commit));
}

/** By their commits, so that nothing else comes where a branch moves meanwhile. */
function refspecsOf(refs: Refs): string[] {
  return Array.from(refs, ([name, commit]) => `+${commit}:${name}`);
}

async function drop(mirror: GitPlace, refs: readonly Ref[], goes: (name: string) => boolean): Promise<void> {
  const lines = refs.flatMap(({ name }) => (goes(name) ? `delete ${name}\n` : []));
  if (lines.length > 0) await askGit(mirror, ['update-ref', '--stdin'], { input: lines.join('') });
}
