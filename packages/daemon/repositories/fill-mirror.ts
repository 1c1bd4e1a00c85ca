import { existsSync, globSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { askOrigin } from './connect-remote.ts';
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
const FETCH = ['fetch', '--quiet', '--no-tags', '--no-write-fetch-head', '--stdin'];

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
  const [own, pushed, before] = await Promise.all([
    askGit(place, ['ls-remote', site.place.folder]),
    askOrigin(mirror, code, 'fetch', ['ls-remote', '--quiet', '--symref', 'origin'], LOOK_MS).catch(
      asProblem,
    ),
    readRefs(mirror),
  ]);
  const branches = new Map(refsIn(own).filter(([name]) => name.startsWith(OWN_BRANCHES)));
  await drop(
    mirror,
    before.filter(({ name }) => name.startsWith(OWN_BRANCHES) && !branches.has(name)),
  );
  await fetch(refspecsOfMissing(before, branches));
  const problem =
    pushed instanceof AppError
      ? pushed
      : await followOrigin(mirror, code, before, pushed ?? '', pullRefs).catch(asProblem);
  const origin = problem ?? (pushed === null ? 'none' : 'asked');

  const known = await commitsIn(mirror, commits);
  const lost = await commitsIn(
    site.place,
    commits.filter((name) => !known.has(name)),
  );
  const left = [...lost.values(), ...refspecsOfMissing(await readRefs(mirror), branches)];
  if (left.length === 0) return { origin, damaged: [] };
  // Elsewhere, a line in the repository's list of where its history begins could hide what lies below the work.
  const options = origin === 'none' ? ['--update-shallow'] : [];
  // One by one, so that a damaged branch keeps nobody from the others.
  for (const refspec of left) await fetch([refspec], ...options);
  // What it was before would hide that it has moved.
  const after = await readRefs(mirror);
  await drop(
    mirror,
    after.filter(({ name, commit }) => branches.has(name) && branches.get(name) !== commit),
  );
  const taken = new Map(after.map(({ name, commit }) => [name, commit]));
  return { origin, damaged: [...branches.keys()].filter((name) => taken.get(name) !== branches.get(name)) };
}

async function followOrigin(
  mirror: GitPlace,
  code: SiteCode,
  before: readonly Ref[],
  list: string,
  pullRefs: readonly string[],
): Promise<void> {
  const refs = new Map(
    refsIn(list).flatMap(([name, commit]) => {
      if (pullRefs.includes(name)) return [[name, commit]];
      // A branch that is called HEAD would take the place of what names the site's own.
      const isBranch = name.startsWith(OWN_BRANCHES) && !name.endsWith('/HEAD');
      return isBranch ? [[name.replace(OWN_BRANCHES, PUSHED_BRANCHES), commit]] : [];
    }),
  );
  const known = before.filter(({ name }) => !name.startsWith(OWN_BRANCHES));
  await drop(
    mirror,
    known.filter(({ name }) => !refs.has(name)),
  );
  const missing = refspecsOfMissing(known, refs);
  if (missing.length > 0) {
    const longestMs = known.length === 0 ? WHOLE_FETCH_MS : FETCH_MS;
    await askOrigin(mirror, code, 'fetch', [...FETCH, 'origin'], longestMs, missing.join('\n'));
  }
  const [, main] = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(list) ?? [];
  if (main && !known.some(({ target }) => target === PUSHED_BRANCHES + main)) {
    await askGit(mirror, ['symbolic-ref', `${PUSHED_BRANCHES}HEAD`, PUSHED_BRANCHES + main]);
  }
}

/** What another repository lists. */
function refsIn(list: string): [name: string, commit: string][] {
  return Array.from(list.matchAll(/^([\da-f]+)\t(.+)$/gm), ([, commit, name]) => [name!, commit!]);
}

/** By their commits, so that nothing else comes where a branch moves meanwhile. */
function refspecsOfMissing(known: readonly Ref[], refs: Refs): string[] {
  const isThere = new Map(known.map(({ name, commit }) => [name, commit]));
  return [...refs].flatMap(([name, commit]) => (isThere.get(name) === commit ? [] : `+${commit}:${name}`));
}

async function drop(mirror: GitPlace, refs: readonly Ref[]): Promise<void> {
  // Not what is only another name for a ref, or git would delete that one.
  const lines = refs.flatMap(({ name, target }) => (target === '' ? `delete ${name}\n` : []));
  if (lines.length > 0) await askGit(mirror, ['update-ref', '--stdin'], undefined, lines.join(''));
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

function asProblem(error: unknown): AppError {
  if (error instanceof AppError) return error;
  throw error;
}
