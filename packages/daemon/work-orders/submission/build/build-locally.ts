import { posix } from 'node:path';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  LocalBuildEvidence,
  SiteVerificationSettings,
  VerificationOutcome,
} from '#shared/daemon-registry/build-verification.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import { sumOf } from '#shared/sum.ts';
import type { JobHelpers } from '../../../jobs/job.ts';
import { codeOf } from '../../../repositories/site-code.ts';
import { changedFiles } from '../../repository/submitted-change.ts';
import { type BuiltChange, buildCommit, type ScriptRun, siteFolder } from './build-commit.ts';
import { ASK_GITHUB, CannotBuild } from './cannot-build.ts';

export interface LocalBuild {
  outcome: VerificationOutcome;
  reason: string | null;
  evidence: LocalBuildEvidence | null;
}

/** In characters: the end of what a script said. */
const LONGEST_SNIPPET = 4_000;

/** Builds the submitted commit. What fails in the same way without the change is no fault of the change. */
export async function buildLocally(
  site: SiteRow,
  settings: SiteVerificationSettings,
  change: BuiltChange,
  helpers: JobHelpers,
): Promise<LocalBuild> {
  const build = await buildCommit(site, settings, change, helpers).catch(whyImpossible);
  if (build instanceof CannotBuild) return { outcome: 'not_checked', reason: build.message, evidence: null };
  const { runs, surroundings } = build;
  // One that never ran was refused for what the change did.
  const failed = runs.filter(({ outcome, durationMs }) => outcome === 'failed' && durationMs !== null);
  if (failed.length > 0) {
    const before = await runBefore(site, settings, change, runs, helpers);
    const files = await changedNames(site, change, helpers);
    for (const run of failed) {
      const old = before.find(({ name, outcome }) => name === run.name && outcome === 'failed');
      if (!old || isNewFailure(run, old, files)) continue;
      run.outcome = 'not_checked';
      run.reason = whyNotTold(run.name, surroundings.networkIsolated);
    }
  }
  const shown =
    runs.find(({ outcome }) => outcome === 'failed') ??
    runs.find(({ exitCode, output }) => exitCode !== 0 && output !== '') ??
    runs.findLast(({ output }) => output !== '');
  const evidence = {
    ...surroundings,
    scripts: runs.map(({ output: _, ...script }) => script),
    outputSnippet: withoutUserPaths(shown?.output.slice(-LONGEST_SNIPPET).trim() ?? '') || null,
  };
  return { ...judge(runs), evidence };
}

function whyImpossible(error: unknown): CannotBuild {
  if (error instanceof CannotBuild) return error;
  throw error;
}

/** The same scripts on the commit that the work started from, as far as the last that failed. */
async function runBefore(
  site: SiteRow,
  settings: SiteVerificationSettings,
  { base }: BuiltChange,
  runs: readonly ScriptRun[],
  helpers: JobHelpers,
): Promise<ScriptRun[]> {
  const upTo = runs.findLastIndex(({ outcome }) => outcome === 'failed') + 1;
  // An old failure comes about as soon as it did with the change. A script that takes far longer has got further.
  const longestMs = 2 * sumOf(runs, ({ durationMs }) => durationMs ?? 0) + MINUTE_MS;
  const timeoutMs = Math.min(settings.timeoutMs, longestMs);
  const build = await buildCommit(
    site,
    { ...settings, scripts: settings.scripts.slice(0, upTo), timeoutMs },
    { base, head: base },
    helpers,
  ).catch(whyImpossible);
  return build instanceof CannotBuild ? [] : build.runs;
}

/** The files of a change, as programs name them that run in the site's folder or above it. */
async function changedNames(
  site: SiteRow,
  { base, head }: BuiltChange,
  { service }: JobHelpers,
): Promise<string[]> {
  const files = await changedFiles(codeOf(service.stores.control, site)!, base, head);
  return files.map(({ path }) => posix.relative(siteFolder(site), path).replace(/^(?:\.\.\/)+/, ''));
}

/** Whether a script that failed before fails now for what the change did, as far as it says so. */
function isNewFailure(run: ScriptRun, old: ScriptRun, changed: readonly string[]): boolean {
  // Null for one that was stopped, as when its time was up.
  if (run.exitCode !== old.exitCode) return true;
  return changed.some((file) => pointsInto(run.output, file) && !pointsInto(old.output, file));
}

/** Whether a line of the file is named, as `page.tsx:71:11`, `app.ts(12,7)` or `index.md, line:3`. */
function pointsInto(output: string, file: string): boolean {
  const [, ...afterwards] = output.split(file);
  return afterwards.some((rest) => /^(?:[:(]|, line:)\d/.test(rest));
}

function whyNotTold(script: string, isOffline: boolean): string {
  const lacking = isOffline ? 'the internet or a key' : 'a key';
  return `The site doesn't build here without the change either: the script "${script}" fails on it, too. It may need ${lacking}, which builds go without, or another Node.js than the service finds. ${ASK_GITHUB}`;
}

/** Only what ran whole counts as passed. */
function judge(runs: ScriptRun[]): Pick<LocalBuild, 'outcome' | 'reason'> {
  if (runs.some(({ outcome }) => outcome === 'failed')) return { outcome: 'failed', reason: null };
  const left = runs.find(({ outcome }) => outcome === 'not_checked');
  return left ? { outcome: 'not_checked', reason: left.reason } : { outcome: 'passed', reason: null };
}
