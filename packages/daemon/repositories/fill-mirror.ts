import { existsSync, globSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { askOrigin } from './ask-origin.ts';
import { GitFailure } from './git-failure.ts';
import { askGit, type GitPlace } from './git-process.ts';
import { openRepository, withAccessTo } from './open-repository.ts';
import { writeGitFolder } from './own-git-folder.ts';
import { commitsIn, OWN_BRANCHES, PUSHED_BRANCHES, type Ref, readRefs } from './refs.ts';
import type { SiteCode } from './site-code.ts';

/** What a mirror has once it was brought up to date. */
export interface Filling {
  /** Whether it has what "origin" has now, or why nobody can tell. */
  origin: 'asked' | 'none' | AppError;
  /** The branches of the site's repository that it couldn't take, since they are damaged or lack something. */
  damaged: readonly string[];
}

/** Commits by the names of the refs that are to lead to them. */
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
  const { folder } = site.place;
  prepareFolder(mirror.folder, site.objectFormat);
  const place = withAccessTo(site, mirror);
  const fetch = (refspecs: string, ...options: string[]) =>
    askGit(place, [...FETCH, ...options, folder], WHOLE_FETCH_MS, refspecs).catch(ignoreDamage);
  const branches = refsIn(await askGit(place, ['ls-remote', '--heads', folder]));
  await follow(mirror, isOwn, branches, (refspecs) => fetch(refspecs));
  const origin = await followOrigin(mirror, code, pullRefs).catch(asProblem);

  const known = await commitsIn(mirror, commits);
  const unknown = commits.filter((name) => !known.has(name));
  const lost = [...(await commitsIn(site.place, unknown)).values()];
  // Elsewhere, a line in the repository's list of where its history begins could hide what lies below the work.
  const options = origin === 'none' ? ['--update-shallow'] : [];
  // One by one, so that a damaged branch keeps nobody from the others.
  for (const refspec of [...lost, ...lacking(await readRefs(mirror), branches)]) {
    await fetch(refspec, ...options);
  }
  const after = await readRefs(mirror);
  const damaged = lacking(after, branches).map((refspec) => refspec.split(':')[1]!);
  // What they were before would hide that they have moved.
  await drop(mirror, after, (name) => damaged.includes(name));
  return { origin, damaged };
}

async function followOrigin(
  mirror: GitPlace,
  code: SiteCode,
  pullRefs: readonly string[],
): Promise<'none' | 'asked'> {
  const list = await askOrigin(mirror, code, 'fetch', ['ls-remote', '--symref', 'origin'], LOOK_MS);
  const refs = [...refsIn(list ?? '')].flatMap(([name, commit]): [string, string][] => {
    if (pullRefs.includes(name)) return [[name, commit]];
    // A branch that is called HEAD would take the place of what names the site's own.
    const isBranch = isOwn(name) && name !== `${OWN_BRANCHES}HEAD`;
    return isBranch ? [[name.replace(OWN_BRANCHES, PUSHED_BRANCHES), commit]] : [];
  });
  const fetch = (refspecs: string, isFirst: boolean) =>
    askOrigin(mirror, code, 'fetch', [...FETCH, 'origin'], isFirst ? WHOLE_FETCH_MS : FETCH_MS, refspecs);
  await follow(mirror, (name) => !isOwn(name), new Map(refs), fetch);
  const [, main] = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(list ?? '') ?? [];
  if (main) await askGit(mirror, ['symbolic-ref', `${PUSHED_BRANCHES}HEAD`, PUSHED_BRANCHES + main]);
  return list === null ? 'none' : 'asked';
}

/** Makes the refs of one kind what they are in another repository. */
async function follow(
  mirror: GitPlace,
  isOfKind: (name: string) => boolean,
  refs: Refs,
  fetch: (refspecs: string, isFirst: boolean) => Promise<unknown>,
): Promise<void> {
  // Where one is only another name for a ref, git would delete that one.
  const known = (await readRefs(mirror)).filter(({ name, target }) => target === '' && isOfKind(name));
  await drop(mirror, known, (name) => !refs.has(name));
  const refspecs = lacking(known, refs);
  if (refspecs.length > 0) await fetch(refspecs.join('\n'), known.length === 0);
}

function isOwn(name: string): boolean {
  return name.startsWith(OWN_BRANCHES);
}

/** Without what git adds of tags, with a "^" behind their names. */
function refsIn(list: string): Refs {
  return new Map(
    Array.from(list.matchAll(/^([\da-f]+)\t([^^\n]+)$/gm), ([, commit, name]) => [name!, commit!]),
  );
}

/** What is to be fetched, by its commits, so that nothing else comes where a branch moves meanwhile. */
function lacking(known: readonly Ref[], refs: Refs): string[] {
  const isThere = new Map(known.map(({ name, commit }) => [name, commit]));
  return [...refs].flatMap(([name, commit]) => (isThere.get(name) === commit ? [] : `+${commit}:${name}`));
}

async function drop(
  mirror: GitPlace,
  refs: readonly Ref[],
  isDropped: (name: string) => boolean,
): Promise<void> {
  const lines = refs.flatMap(({ name }) => (isDropped(name) ? `delete ${name}\n` : []));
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

function ignoreDamage(error: unknown): void {
  if (!(error instanceof GitFailure && error.isNo)) throw error;
}

function asProblem(error: unknown): AppError {
  if (error instanceof AppError) return error;
  throw error;
}
