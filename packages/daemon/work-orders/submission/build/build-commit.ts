import { mkdirSync } from 'node:fs';
import { join, posix } from 'node:path';
import { freeBytesAt } from '#engine/backup/free-space.ts';
import { watchDisk } from '#engine/backup/watch-disk.ts';
import { buildsDirOf } from '#engine/site-data/builds-dir.ts';
import { deleteBuild } from '#engine/site-data/site-files.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  LocalBuildEvidence,
  SiteVerificationSettings,
} from '#shared/daemon-registry/build-verification.ts';
import { parseJson } from '#shared/parse-json.ts';
import { sumOf } from '#shared/sum.ts';
import type { JobHelpers } from '../../../jobs/job.ts';
import type { GitPlace } from '../../../repositories/git-process.ts';
import { exportTree, fileAt, filesOf } from '../../repository/export-tree.ts';
import {
  allCommandsOf,
  commandLineOf,
  fetchesTool,
  packageManagersOf,
  programsOf,
  type Scripts,
  scriptsIn,
} from './base-scripts.ts';
import { buildEnvironment, isInstalled } from './build-environment.ts';
import { CannotBuild } from './cannot-build.ts';
import { hasEntry, isPackage, packagesMissing } from './installed-packages.ts';
import { makeFolder, replaceFile } from './replace-file.ts';
import { openSandbox, type Sandbox } from './sandbox.ts';

export interface BuiltChange {
  mirror: GitPlace;
  /** The site without the work. */
  base: string;
  /** The last pushed commit below that. What was never pushed can hold scripts of an agent's own. */
  pushed: string;
  /** The site with the work. */
  head: string;
}

/** What became of a script, with the end of what it said. */
export type ScriptRun = LocalBuildEvidence['scripts'][number] & { output: string };

export interface CommitBuild {
  runs: ScriptRun[];
  /** Where they ran, and what they saw there. */
  surroundings: Omit<LocalBuildEvidence, 'scripts' | 'outputSnippet'>;
}

/** A site as a commit has it. */
interface BuiltSite extends BuiltChange {
  /** Where the owner has it, with its packages. */
  codeFolder: string;
  /** The site's own, in the repository. Empty where the site is the whole of it. */
  folder: string;
  scripts: Scripts;
}

/**
 * Runs the site's own scripts on the files of a commit. The scripts are those that were pushed: a change can't make its
 * own check succeed.
 */
export async function buildCommit(
  site: SiteRow,
  settings: SiteVerificationSettings,
  change: BuiltChange,
  helpers: JobHelpers,
): Promise<CommitBuild> {
  const { layout, workspace } = helpers.service.stores;
  const folder = (site.app_subdir ?? '').replaceAll('\\', '/').replace(/^\/+|\/+$/g, '');
  const scripts = scriptsIn(await fileAt(change.mirror, change.pushed, posix.join(folder, 'package.json')));
  const built: BuiltSite = { ...change, codeFolder: site.repo_path!, folder, scripts };
  const runs = await planRuns(built, settings.scripts);
  // The name tells that it is in use: the removal of a site deletes all others.
  const place = join(buildsDirOf(layout), helpers.jobId);
  const [tree, home] = [join(place, 'tree'), join(place, 'home')];
  try {
    await deleteBuild(place);
    for (const each of [tree, home]) mkdirSync(each, { recursive: true, mode: 0o700 });
    // With packages of its own, a change could check itself. Those that the repository has installed take their place.
    const files = (await filesOf(change.mirror, change.head)).filter(({ path }) => !isPackage(path));
    if (sumOf(files, ({ size }) => size) > (freeBytesAt(tree) ?? Infinity) / 2) {
      throw new CannotBuild("The site's files would take up half of the free disk space.");
    }
    await exportTree(change.mirror, files, tree);
    const paths = files.map(({ path }) => path);
    await restoreScripts(built, runs, tree);
    const sandbox = await openSandbox({
      ...{ tree, home, repository: built.codeFolder, folders: foldersWithPackages(built, paths) },
      hidden: [layout.root, ...listSites(workspace).flatMap(({ repo_path: path }) => path ?? [])],
    });
    const env = {
      ...buildEnvironment(
        settings.envAllowlist,
        sandbox.home,
        foldersOf(built).map((each) => join(sandbox.tree, each, 'node_modules/.bin')),
      ),
      // Otherwise pnpm fetches the very version of itself that the package file names. Npm would warn of the word.
      ...(paths.includes('pnpm-lock.yaml') && { npm_config_manage_package_manager_versions: 'false' }),
    };
    await runScripts(built, runs, { tree, sandbox, env, timeoutMs: settings.timeoutMs }, helpers);
    const { networkIsolated, filesystemSandboxed, isolation } = sandbox;
    return {
      runs,
      surroundings: {
        ...{ networkIsolated, filesystemSandboxed, isolation },
        ...{ envKeys: Object.keys(env).sort(), timeoutMs: settings.timeoutMs },
      },
    };
  } finally {
    await deleteBuild(place);
  }
}

/** The site's own, and then the one around it, where the packages of several sites may be. */
function foldersOf({ folder }: BuiltSite): string[] {
  return folder === '' ? [''] : [folder, ''];
}

/** Those without a reason can be run. */
async function planRuns(site: BuiltSite, names: readonly string[]): Promise<ScriptRun[]> {
  const { codeFolder, mirror, head } = site;
  const missing = await packagesMissing(codeFolder, foldersOf(site), (path) => fileAt(mirror, head, path));
  const runs = names.map((name) => notRun(name, missing ?? whyNot(site, name)));
  if (runs.some(({ reason }) => reason === null)) return runs;
  throw new CannotBuild(runs[0]?.reason ?? "No scripts to run are named in the site's settings.");
}

function notRun(name: string, reason: string | null): ScriptRun {
  return {
    ...{ name, reason, outcome: 'not_checked', exitCode: null },
    ...{ timedOut: false, durationMs: null, output: '' },
  };
}

function whyNot(site: BuiltSite, name: string): string | null {
  const { codeFolder, scripts } = site;
  if (scripts[name] === undefined) return `The site's package file has no script "${name}".`;
  if (fetchesTool(scripts, name)) {
    return `The script "${name}" would download a program, which builds don't do.`;
  }
  const programs = foldersOf(site).map((folder) => join(codeFolder, folder, 'node_modules/.bin'));
  const missing = packageManagersOf(scripts, name).find(
    (program) => !isInstalled(program) && !programs.some((folder) => hasEntry(folder, program)),
  );
  // At login the service doesn't get the folders that only a terminal searches, such as nvm's.
  return missing === undefined
    ? null
    : `The script "${name}" calls ${missing}, which the service doesn't find. Install ${missing} for the whole computer, or run \`npm run drumel -- service disable\` and then \`npm start\` in a terminal that finds it.`;
}

/** Puts the scripts, and the repository's own programs that they run, back as they were before the change. */
async function restoreScripts(site: BuiltSite, runs: readonly ScriptRun[], tree: string): Promise<void> {
  const { mirror, folder, pushed, head, scripts } = site;
  const manifest = posix.join(folder, 'package.json');
  const changed = parseJson((await fileAt(mirror, head, manifest)) ?? 'null');
  const runnable = runs.filter(isRunnable);
  if (typeof changed !== 'object' || changed === null || Array.isArray(changed)) {
    const reason = 'The change leaves no package file that can be read.';
    for (const run of runnable) Object.assign(run, { outcome: 'failed', reason });
    return;
  }
  replaceFile(tree, manifest, JSON.stringify({ ...changed, scripts }, null, 2));
  for (const path of new Set(runnable.flatMap(({ name }) => ownPrograms(site, name)))) {
    const text = await fileAt(mirror, pushed, path);
    if (text !== null) replaceFile(tree, path, text);
  }
}

/** Where in the repository the programs may be that a script runs. */
function ownPrograms({ folder, scripts }: BuiltSite, name: string): string[] {
  return programsOf(scripts, name)
    .filter((program) => !posix.isAbsolute(program))
    .map((program) => posix.join(folder, program))
    .filter((path) => !path.startsWith('..') && !isPackage(path));
}

/** Why a script that ended well doesn't tell whether the work builds; null where it does. */
async function whyUntold(site: BuiltSite, name: string): Promise<string | null> {
  const { mirror, folder, base, pushed, head } = site;
  const manifest = posix.join(folder, 'package.json');
  const contentAt = async (commit: string, path: string) => {
    const text = await fileAt(mirror, commit, path);
    // Of the package file, only the scripts were put back.
    return path === manifest ? allCommandsOf(scriptsIn(text), name).join('\n') : text;
  };
  for (const path of [manifest, ...ownPrograms(site, name)]) {
    const [ran, before, now] = await Promise.all([pushed, base, head].map((each) => contentAt(each, path)));
    if (ran !== null && ran !== now && before !== now) {
      return `The script "${name}" ran with ${path} as it was before. Whether the new one works is not known.`;
    }
  }
  return null;
}

/** The site may use other parts of the repository, which have packages of their own. */
function foldersWithPackages(site: BuiltSite, paths: readonly string[]): string[] {
  const manifests = paths.filter((path) => posix.basename(path) === 'package.json');
  return [...new Set([...foldersOf(site).map(posix.normalize), ...manifests.map(posix.dirname)])];
}

interface Surroundings {
  tree: string;
  sandbox: Sandbox;
  env: Record<string, string>;
  timeoutMs: number;
}

/** One that fails doesn't end the build: it may have failed before the change, and the next for what the change did. */
async function runScripts(
  site: BuiltSite,
  runs: readonly ScriptRun[],
  { tree, sandbox, env, timeoutMs }: Surroundings,
  helpers: JobHelpers,
): Promise<void> {
  const { mirror, folder, base, pushed, head, scripts } = site;
  using disk = watchDisk(tree);
  const signal = AbortSignal.any([helpers.signal, disk.signal]);
  const latest = performance.now() + timeoutMs;
  for (const run of runs.filter(isRunnable)) {
    helpers.progress({
      label: `Running the script "${run.name}"${head === base ? ' without the change' : ''}`,
    });
    const started = performance.now();
    // An earlier script may have moved it away.
    makeFolder(tree, folder);
    const { exitCode, timedOut, output } = await sandbox.run(commandLineOf(scripts, run.name), folder, {
      ...{ env: { ...env, npm_lifecycle_event: run.name }, signal },
      timeoutMs: Math.max(latest - started, 1),
    });
    helpers.safePoint();
    const durationMs = Math.round(performance.now() - started);
    Object.assign(run, { exitCode, timedOut, durationMs, output });
    const hasPassed = exitCode === 0;
    run.outcome = hasPassed ? 'passed' : 'failed';
    if (!hasPassed && (timedOut || disk.signal.aborted)) {
      run.reason = timedOut
        ? 'It took longer than the time limit.'
        : `The script "${run.name}" was stopped, since it took up half of the free disk space.`;
      return;
    }
    // By the files that were built, a change could excuse its own failure.
    run.reason = hasPassed ? await whyUntold(site, run.name) : await whyIncomplete(mirror, pushed);
    if (run.reason !== null) run.outcome = 'not_checked';
  }
}

function isRunnable({ reason }: ScriptRun): boolean {
  return reason === null;
}

/** Which files the build goes without, as the reason why it fails; null where it has all. */
async function whyIncomplete(mirror: GitPlace, commit: string): Promise<string | null> {
  const paths = (await filesOf(mirror, commit)).map(({ path }) => path);
  if (paths.includes('.gitmodules')) return lacking('submodules');
  for (const path of paths.filter((each) => /(^|\/)\.gitattributes$/.test(each))) {
    const attributes = (await fileAt(mirror, commit, path)) ?? '';
    if (/^[ \t]*[^#\s].*\sfilter=lfs(\s|$)/m.test(attributes)) return lacking('Git LFS');
  }
  return null;
}

function lacking(where: string): string {
  return `The repository keeps files in ${where}, which the build here goes without.`;
}
