import { existsSync, globSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { connectRemote } from './connect-remote.ts';
import { GitFailure } from './git-failure.ts';
import { type AskGit, askGit, type GitPlace } from './git-process.ts';
import { openRepository, withAccessTo } from './open-repository.ts';
import { writeGitFolder } from './own-git-folder.ts';
import { OWN_BRANCHES, PUSHED_BRANCHES, type Ref, readRefs } from './refs.ts';
import type { SiteCode } from './site-code.ts';

/** Whether a mirror has what "origin" has now, or why nobody can tell. */
export type OriginState = 'asked' | 'none' | AppError;

export interface Wanted {
  /** Commits whose branches may be gone, as somebody names them. */
  commits: readonly string[];
  /** What "origin" keeps besides its branches, by its names there. */
  pullRefs: readonly string[];
}

/** Commits by the names of their refs. */
type Refs = ReadonlyMap<string, string>;

/** Another repository, for a git that works in the mirror. */
interface Source {
  ask: AskGit;
  address: string;
}

/** The owner may be waiting, and what was fetched last tells nearly as much. */
const LOOK_MS = 10_000;
const FETCH_MS = 120_000;
/** Nothing stays of a fetch that is cut short, so the first of a large site would begin anew for ever. */
const WHOLE_FETCH_MS = 3 * HOUR_MS;

/**
 * Brings a mirror up to date with the repository of a site and with "origin". The site's comes first, since most of it is
 * there and on this computer. Where it lacks old commits or files, it is asked again once "origin" has given them.
 */
export async function fillMirror(
  mirror: GitPlace,
  code: SiteCode,
  { commits, pullRefs }: Wanted,
): Promise<OriginState> {
  using opened = await openRepository(code);
  prepareFolder(mirror.folder, opened.objectFormat);
  const place = withAccessTo(opened, mirror);
  const site: Source = { ask: (...request) => askGit(place, ...request), address: opened.place.folder };
  const fetch = (refspecs: readonly string[], ...options: string[]) =>
    fetchFrom(site, refspecs, WHOLE_FETCH_MS, ...options).then(() => true, falseIfDamaged);

  const known = await commitsIn(mirror, commits);
  const named = await commitsIn(
    opened.place,
    commits.filter((_, at) => known[at] === null),
  );
  const branches = new Map(refsIn(await listRefs(site)).filter(([name]) => name.startsWith(OWN_BRANCHES)));
  const missing = async () => [
    ...named.filter((commit) => commit !== null),
    ...(await refspecsOfMissing(mirror, branches)),
  ];
  const dropBranches = (isDropped: (ref: Ref) => boolean) =>
    dropRefs(mirror, (ref) => ref.name.startsWith(OWN_BRANCHES) && isDropped(ref));
  await dropBranches(({ name }) => !branches.has(name));
  await fetch(await missing());
  const origin = await followOrigin(mirror, code, pullRefs).catch(asState);
  const left = await missing();
  if (left.length === 0) return origin;
  // Elsewhere, a line in the repository's list of where its history begins could hide what lies below the work.
  const options = origin === 'none' ? ['--update-shallow'] : [];
  // One damaged branch keeps nobody from the others.
  if (!(await fetch(left, ...options))) for (const refspec of left) await fetch([refspec], ...options);
  // What it was before would hide that it has moved.
  await dropBranches(({ name, commit }) => branches.get(name) !== commit);
  return origin;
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
): Promise<OriginState> {
  using origin = await connectRemote(mirror, code);
  const source: Source | null = origin && { ask: origin.ask, address: 'origin' };
  const list = source ? await listRefs(source) : '';
  const refs = new Map(
    refsIn(list)
      // A branch that is called HEAD would take the place of what names the site's own.
      .filter(
        ([name]) => pullRefs.includes(name) || (name.startsWith(OWN_BRANCHES) && !name.endsWith('/HEAD')),
      )
      .map(([name, commit]) => [name.replace(OWN_BRANCHES, PUSHED_BRANCHES), commit]),
  );
  const isOfOrigin = ({ name }: Ref) => !name.startsWith(OWN_BRANCHES);
  await dropRefs(mirror, (ref) => isOfOrigin(ref) && !refs.has(ref.name));
  if (!source) return 'none';
  const isFirst = !(await readRefs(mirror)).some(isOfOrigin);
  await fetchFrom(source, await refspecsOfMissing(mirror, refs), isFirst ? WHOLE_FETCH_MS : FETCH_MS);
  const [, main] = /^ref: refs\/heads\/(.+)\tHEAD$/m.exec(list) ?? [];
  if (main) await askGit(mirror, ['symbolic-ref', `${PUSHED_BRANCHES}HEAD`, PUSHED_BRANCHES + main]);
  return 'asked';
}

function listRefs({ ask, address }: Source): Promise<string> {
  return ask(['ls-remote', '--quiet', '--symref', address], LOOK_MS);
}

function refsIn(list: string): [name: string, commit: string][] {
  return Array.from(list.matchAll(/^([\da-f]+)\t(.+)$/gm), ([, commit, name]) => [name!, commit!]);
}

async function fetchFrom(
  { ask, address }: Source,
  refspecs: readonly string[],
  longestMs: number,
  ...options: string[]
): Promise<void> {
  if (refspecs.length === 0) return;
  const quietly = ['--quiet', '--no-tags', '--no-write-fetch-head', '--no-auto-maintenance'];
  await ask(['fetch', ...quietly, ...options, '--stdin', address], longestMs, `${refspecs.join('\n')}\n`);
}

/** By their commits, so that nothing else comes where a branch moves meanwhile. */
async function refspecsOfMissing(mirror: GitPlace, refs: Refs): Promise<string[]> {
  const known = new Map((await readRefs(mirror)).map(({ name, commit }) => [name, commit]));
  return [...refs].flatMap(([name, commit]) => (known.get(name) === commit ? [] : `+${commit}:${name}`));
}

async function dropRefs(mirror: GitPlace, isDropped: (ref: Ref) => boolean): Promise<void> {
  // Not what is only another name for a ref, or git would delete that one.
  const dropped = (await readRefs(mirror)).filter((ref) => ref.target === '' && isDropped(ref));
  if (dropped.length === 0) return;
  const lines = dropped.map(({ name }) => `delete ${name}\n`).join('');
  await askGit(mirror, ['update-ref', '--stdin'], undefined, lines);
}

/** The whole names of commits, null for those that a repository lacks. */
export async function commitsIn(place: GitPlace, names: readonly string[]): Promise<(string | null)[]> {
  if (names.length === 0) return [];
  const lines = names.map((name) => `${name}^{commit}\n`).join('');
  const answer = await askGit(place, ['cat-file', '--batch-check=%(objectname)'], undefined, lines);
  return answer
    .trimEnd()
    .split('\n')
    .map((line) => /^[\da-f]+$/.exec(line)?.[0] ?? null);
}

function falseIfDamaged(error: unknown): false {
  if (error instanceof GitFailure && error.isNo) return false;
  throw error;
}

function asState(error: unknown): AppError {
  if (error instanceof AppError) return error;
  throw error;
}
