import { existsSync, globSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { connectRemote } from './connect-remote.ts';
import { GitFailure } from './git-failure.ts';
import { askGit, type GitPlace } from './git-process.ts';
import { openRepository, withAccessTo } from './open-repository.ts';
import { writeGitFolder } from './own-git-folder.ts';
import { OWN_BRANCHES, PUSHED_BRANCHES, type Ref, readRefs } from './refs.ts';
import type { SiteCode } from './site-code.ts';

/** What a mirror has once it was brought up to date. */
export interface Filling {
  /** Whether it has what "origin" has now, or why nobody can tell. */
  origin: 'asked' | 'none' | AppError;
  /** The branches of the site's repository that it couldn't take, since they are damaged or lack something. */
  damaged: readonly string[];
}

/** Commits by the names of their refs. */
type Refs = ReadonlyMap<string, string>;

/** The owner may be waiting, and what was fetched last tells nearly as much. */
const LOOK_MS = 10_000;
const FETCH_MS = 120_000;
/** Nothing stays of a fetch that is cut short, so the first of a large site would begin anew for ever. */
const WHOLE_FETCH_MS = 3 * HOUR_MS;
const FETCH = ['fetch', '--quiet', '--no-tags', '--no-write-fetch-head', '--no-auto-maintenance', '--stdin'];

/**
 * Brings a mirror up to date with the repository of a site and with "origin", also with commits whose branches may be gone.
 * The site's comes first, since most of it is there and on this computer. Where it lacks old commits or files, it is asked
 * again once "origin" has given them.
 */
export async function fillMirror(
  mirror: GitPlace,
  code: SiteCode,
  commits: readonly string[],
  pullRefs: readonly string[],
): Promise<Filling> {
  using site = await openRepository(code);
  prepareFolder(mirror.folder, site.objectFormat);
  const place = withAccessTo(site, mirror);
  const fetch = async (refspecs: readonly string[], ...options: string[]) => {
    if (refspecs.length === 0) return;
    const request = [...FETCH, ...options, site.place.folder];
    await askGit(place, request, WHOLE_FETCH_MS, refspecs.join('\n')).catch(ignoreDamage);
  };
  const list = refsIn(await askGit(place, ['ls-remote', site.place.folder]));
  const branches = new Map(list.filter(([name]) => name.startsWith(OWN_BRANCHES)));
  const isOwn = ({ name }: Ref) => name.startsWith(OWN_BRANCHES);

  await drop(mirror, (ref) => isOwn(ref) && !branches.has(ref.name));
  await fetch(await refspecsOfMissing(mirror, branches));
  const origin = await followOrigin(mirror, code, pullRefs).catch(asState);
  // Elsewhere, a line in the repository's list of where its history begins could hide what lies below the work.
  const options = origin === 'none' ? ['--update-shallow'] : [];
  const known = await commitsIn(mirror, commits);
  const lost = await commitsIn(
    site.place,
    commits.filter((name) => !known.has(name)),
  );
  // One by one, so that a damaged branch keeps nobody from the others.
  for (const refspec of [...lost.values(), ...(await refspecsOfMissing(mirror, branches))]) {
    await fetch([refspec], ...options);
  }
  // What it was before would hide that it has moved.
  await drop(mirror, (ref) => isOwn(ref) && branches.get(ref.name) !== ref.commit);
  const taken = new Set((await readRefs(mirror)).map(({ name }) => name));
  return { origin, damaged: [...branches.keys()].filter((name) => !taken.has(name)) };
}

function prepareFolder(folder: string, objectFormat: string): void {
  createPrivateFolder(folder);
  for (const name of ['objects/pack', 'refs']) mkdirSync(join(folder, name), { recursive: true });
  // Left by a git that was ended. Only one at a time changes anything here.
  for (const name of globSync(['*.lock', 'refs/**/*.lock', 'objects/pack/tmp_*'], { cwd: folder })) {
    rmSync(join(folder, name), { force: true });
  }
  if (existsSync(join(folder, 'HEAD'))) return;
  writeGitFolder(folder, objectFormat, [
    // Work that was checked stays when its branch is deleted.
    ['gc.pruneExpire', 'never'],
    ['gc.bigPackThreshold', '100m'],
    ['gc.autoDetach', 'false'],
  ]);
}

async function followOrigin(
  mirror: GitPlace,
  code: SiteCode,
  pullRefs: readonly string[],
): Promise<Filling['origin']> {
  using origin = await connectRemote(mirror, code, 'fetch');
  const list = origin ? await origin.ask(['ls-remote', '--quiet', '--symref', 'origin'], LOOK_MS) : '';
  const refs = new Map(
    refsIn(list).flatMap(([name, commit]) => {
      if (pullRefs.includes(name)) return [[name, commit]];
      // A branch that is called HEAD would take the place of what names the site's own.
      const isBranch = name.startsWith(OWN_BRANCHES) && !name.endsWith('/HEAD');
      return isBranch ? [[name.replace(OWN_BRANCHES, PUSHED_BRANCHES), commit]] : [];
    }),
  );
  const isOfOrigin = ({ name }: Ref) => !name.startsWith(OWN_BRANCHES);
  await drop(mirror, (ref) => isOfOrigin(ref) && !refs.has(ref.name));
  if (!origin) return 'none';
  const isFirst = !(await readRefs(mirror)).some(isOfOrigin);
  const missing = await refspecsOfMissing(mirror, refs);
  if (missing.length > 0) {
    await origin.ask([...FETCH, 'origin'], isFirst ? WHOLE_FETCH_MS : FETCH_MS, missing.join('\n'));
  }
  const [, main] = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(list) ?? [];
  if (main) await askGit(mirror, ['symbolic-ref', `${PUSHED_BRANCHES}HEAD`, PUSHED_BRANCHES + main]);
  return 'asked';
}

/** What another repository lists. */
function refsIn(list: string): [name: string, commit: string][] {
  return Array.from(list.matchAll(/^([\da-f]+)\t(.+)$/gm), ([, commit, name]) => [name!, commit!]);
}

/** By their commits, so that nothing else comes where a branch moves meanwhile. */
async function refspecsOfMissing(mirror: GitPlace, refs: Refs): Promise<string[]> {
  const known = new Map((await readRefs(mirror)).map(({ name, commit }) => [name, commit]));
  return [...refs].flatMap(([name, commit]) => (known.get(name) === commit ? [] : `+${commit}:${name}`));
}

async function drop(mirror: GitPlace, isDropped: (ref: Ref) => boolean): Promise<void> {
  // Not what is only another name for a ref, or git would delete that one.
  const dropped = (await readRefs(mirror)).filter((ref) => ref.target === '' && isDropped(ref));
  const lines = dropped.map(({ name }) => `delete ${name}\n`).join('');
  if (lines !== '') await askGit(mirror, ['update-ref', '--stdin'], undefined, lines);
}

/** The whole names of those commits that a repository has, by the names that were given. */
export async function commitsIn(
  place: GitPlace,
  names: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  if (names.length === 0) return new Map();
  const lines = names.map((name) => `${name}^{commit}\n`).join('');
  const answer = await askGit(place, ['cat-file', '--batch-check=%(objectname)'], undefined, lines);
  const found = answer.split('\n').map((line, at) => [names[at], line] as const);
  return new Map(found.filter((pair): pair is [string, string] => /^[\da-f]+$/.test(pair[1])));
}

function ignoreDamage(error: unknown): void {
  if (!(error instanceof GitFailure && error.isNo)) throw error;
}

function asState(error: unknown): AppError {
  if (error instanceof AppError) return error;
  throw error;
}
