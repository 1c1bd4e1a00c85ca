import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { buildsDirOf } from '#engine/site-data/builds-dir.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  LocalBuildEvidence,
  SiteVerificationSettings,
  VerificationOutcome,
} from '#shared/daemon-registry/build-verification.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { JobHelpers } from '../../../jobs/job.ts';
import { codeOf } from '../../../repositories/site-code.ts';
import { commandsOf, fetchesTool, programsOf, type Scripts, scriptsIn } from './base-scripts.ts';
import { buildEnvironment } from './build-environment.ts';
import { exportTree, fileAt, whyIncomplete } from './export-tree.ts';
import { isPackage, packagesMissing } from './installed-packages.ts';
import { makeFolder, replaceFile } from './replace-file.ts';
import { runCommand } from './run-command.ts';
import { openSandbox } from './sandbox.ts';
import { watchDisk } from './watch-disk.ts';

export interface BuiltChange {
  base: string;
  head: string;
}

export interface LocalBuild {
  outcome: VerificationOutcome;
  reason: string | null;
  evidence: LocalBuildEvidence | null;
}

const PACKAGES_MOVE =
  "The repository's packages can't be used: they were changing, are too many, or come from elsewhere than a node_modules folder.";

type ScriptRun = LocalBuildEvidence['scripts'][number];

/**
 * Runs the site's own scripts on the submitted files. The scripts are those of the commit that the work started from: a
 * change can't make its own check succeed.
 */
export async function buildLocally(
  site: SiteRow,
  settings: SiteVerificationSettings,
  { base, head }: BuiltChange,
  helpers: JobHelpers,
): Promise<LocalBuild> {
  const code = codeOf(helpers.service.stores.control, site)!;
  const { path: repository } = code;
  const folder = (site.app_subdir ?? '').replaceAll('\\', '/').replace(/^\/+|\/+$/g, '');
  const folders = folder === '' ? [''] : [folder, ''];
  const read = (commit: string) => (path: string) => fileAt(code, commit, path);
  const scripts = scriptsIn(await read(base)(posix.join(folder, 'package.json')));
  const missing = await packagesMissing(repository, folders, read(head));
  const runs = settings.scripts.map((name) => notRun(name, missing ?? whyNot(scripts, name)));
  const runnable = runs.filter(({ reason }) => reason === null);
  if (runnable.length === 0) {
    const reason = runs[0]?.reason ?? "No scripts to run are named in the site's settings.";
    return { outcome: 'not_checked', reason, evidence: null };
  }

  const { layout, workspace } = helpers.service.stores;
  // The name tells that it is in use: the removal of a site deletes all others.
  const place = join(buildsDirOf(layout), helpers.jobId);
  const [tree, home] = [join(place, 'tree'), join(place, 'home')];
  try {
    await rm(place, { recursive: true, force: true });
    for (const each of [tree, home]) mkdirSync(each, { recursive: true, mode: 0o700 });
    // With packages of its own, a change could check itself. Those that the repository has installed take their place.
    const files = await exportTree(code, head, tree, (path) => !isPackage(path));
    const programs = new Set(runnable.flatMap(({ name }) => programsOf(scripts, name)));
    const manifest = posix.join(folder, 'package.json');
    const submitted = parseJson((await read(head)(manifest)) ?? 'null');
    const isBroken = typeof submitted !== 'object' || submitted === null || Array.isArray(submitted);
    replaceFile(tree, manifest, JSON.stringify({ ...(submitted as object | null), scripts }, null, 2));
    await restorePrograms(tree, folder, programs, read(base));
    const hidden = [layout.root, ...listSites(workspace).flatMap(({ repo_path: path }) => path ?? [])];
    // The site may use other parts of the repository, which have packages of their own.
    const manifests = files.filter((path) => posix.basename(path) === 'package.json');
    const withPackages = new Set([...folders.map(posix.normalize), ...manifests.map(posix.dirname)]);
    const buildPlace = { tree, home, repository, folders: [...withPackages], hidden };
    const sandbox = await openSandbox(buildPlace).catch(noneWhileInstalling);
    if (!sandbox) return { outcome: 'not_checked', reason: PACKAGES_MOVE, evidence: null };
    const env = {
      ...buildEnvironment(
        settings.envAllowlist,
        sandbox.home,
        folders.map((each) => join(sandbox.tree, each, 'node_modules/.bin')),
      ),
      // Otherwise pnpm fetches the very version of itself that the package file names. Npm would warn of the word.
      ...(files.includes('pnpm-lock.yaml') && { npm_config_manage_package_manager_versions: 'false' }),
    };
    using disk = watchDisk(place);
    const latest = performance.now() + settings.timeoutMs;
    let output = '';
    for (const run of runnable) {
      if (isBroken) {
        run.outcome = 'failed';
        run.reason = 'The change leaves no package file that can be read.';
        break;
      }
      helpers.progress({ label: `Running the script "${run.name}"` });
      const started = performance.now();
      const command = commandsOf(scripts, run.name)
        .map((each) => `(${each})`)
        .join(' && ');
      // An earlier script may have moved it away.
      makeFolder(tree, folder);
      const ended = await runCommand(sandbox.wrap(command, join(sandbox.tree, folder)), {
        cwd: join(tree, folder),
        env: { ...env, npm_lifecycle_event: run.name },
        timeoutMs: Math.max(latest - started, 1),
        signal: AbortSignal.any([helpers.signal, disk.signal]),
      });
      helpers.safePoint();
      const hasBegun = ended.began || !sandbox.filesystemSandboxed;
      run.exitCode = ended.exitCode;
      run.timedOut = ended.timedOut;
      run.durationMs = Math.round(performance.now() - started);
      run.outcome = ended.exitCode === 0 ? 'passed' : 'failed';
      if (ended.timedOut) run.reason = 'It took longer than the time limit.';
      else if (run.outcome === 'failed' && disk.signal.aborted) {
        run.reason = `The script "${run.name}" was stopped, since it took up half of the free disk space.`;
      } else if (run.outcome === 'failed') {
        // By the submitted commit, a change could excuse its own failure.
        run.reason = hasBegun ? await whyIncomplete(code, base) : PACKAGES_MOVE;
        if (run.reason !== null) run.outcome = 'not_checked';
      }
      // Otherwise it would tell of files that the build may not see.
      output = hasBegun ? ended.output : '';
      if (run.outcome !== 'passed') break;
    }
    const evidence: LocalBuildEvidence = {
      scripts: runs,
      networkIsolated: sandbox.networkIsolated,
      filesystemSandboxed: sandbox.filesystemSandboxed,
      isolation: sandbox.isolation,
      envKeys: Object.keys(env).sort(),
      timeoutMs: settings.timeoutMs,
      outputSnippet: withoutUserPaths(output.trim()) || null,
    };
    return { ...judge(runs), evidence };
  } finally {
    await rm(place, { recursive: true, force: true, maxRetries: 3 });
  }
}

/** Packages that are being installed come and go. */
function noneWhileInstalling(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT' || error.code === 'EINVAL') return null;
  throw error;
}

function notRun(name: string, reason: string | null): ScriptRun {
  return { name, outcome: 'not_checked', exitCode: null, timedOut: false, durationMs: null, reason };
}

function whyNot(scripts: Scripts, name: string): string | null {
  if (scripts[name] === undefined) return `The site's package file has no script "${name}".`;
  return fetchesTool(scripts, name)
    ? `The script "${name}" would download a program, which builds don't do.`
    : null;
}

/** Only what ran whole counts as passed. */
function judge(runs: ScriptRun[]): Pick<LocalBuild, 'outcome' | 'reason'> {
  if (runs.some(({ outcome }) => outcome === 'failed')) return { outcome: 'failed', reason: null };
  const left = runs.find(({ outcome }) => outcome === 'not_checked');
  return left ? { outcome: 'not_checked', reason: left.reason } : { outcome: 'passed', reason: null };
}

/** Puts the repository's own programs that the scripts run back as they were before the change. */
async function restorePrograms(
  tree: string,
  folder: string,
  programs: ReadonlySet<string>,
  readBase: (path: string) => Promise<string | null>,
): Promise<void> {
  for (const program of programs) {
    const path = posix.join(folder, program);
    const isElsewhere = path.startsWith('..') || posix.isAbsolute(program) || isPackage(path);
    const text = isElsewhere ? null : await readBase(path);
    if (text !== null) replaceFile(tree, path, text);
  }
}
