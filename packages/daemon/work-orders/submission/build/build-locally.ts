import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  LocalBuildEvidence,
  SiteVerificationSettings,
  VerificationOutcome,
} from '#shared/daemon-registry/build-verification.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import type { JobHelpers } from '../../../jobs/job.ts';
import { type BuiltChange, buildCommit, type CommitBuild, type ScriptRun } from './build-commit.ts';
import { ASK_GITHUB, CannotBuild } from './cannot-build.ts';

export interface LocalBuild {
  outcome: VerificationOutcome;
  reason: string | null;
  evidence: LocalBuildEvidence | null;
}

/** Builds the site with the work. A script that fails without it as well says nothing of it. */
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
    const before = await failuresBefore(site, settings, change, failed, helpers);
    for (const run of failed) {
      const old = before.find(({ name }) => name === run.name);
      if (old) Object.assign(run, { outcome: 'not_checked', reason: whyNotTold(old, surroundings) });
    }
  }
  const said = runs.filter(({ output }) => output !== '');
  const shown =
    said.find(({ outcome }) => outcome === 'failed') ??
    said.find(({ outcome }) => outcome === 'not_checked') ??
    said.at(-1);
  const evidence = {
    ...surroundings,
    scripts: runs.map(({ output: _, ...script }) => script),
    outputSnippet: withoutUserPaths(shown?.output.trim() ?? '') || null,
  };
  return { ...judge(runs), evidence };
}

function whyImpossible(error: unknown): CannotBuild {
  if (error instanceof CannotBuild) return error;
  throw error;
}

/** Which scripts fail on the site without the work, up to the last that fails now. */
async function failuresBefore(
  site: SiteRow,
  settings: SiteVerificationSettings,
  change: BuiltChange,
  failed: readonly ScriptRun[],
  helpers: JobHelpers,
): Promise<ScriptRun[]> {
  const scripts = settings.scripts.slice(0, settings.scripts.lastIndexOf(failed.at(-1)!.name) + 1);
  const build = await buildCommit(
    site,
    { ...settings, scripts },
    { ...change, head: change.base },
    helpers,
  ).catch(whyImpossible);
  // It may need packages that the change has replaced. Nothing then excuses the failure.
  return build instanceof CannotBuild ? [] : build.runs.filter(({ outcome }) => outcome === 'failed');
}

function whyNotTold({ reason }: ScriptRun, { networkIsolated }: CommitBuild['surroundings']): string {
  const lacking = `${networkIsolated ? 'the internet, ' : ''}a key or another version of Node.js`;
  const why = reason ?? `It may need something that builds here go without, such as ${lacking}.`;
  return `The site doesn't build here without the change either. ${why} ${ASK_GITHUB}`;
}

/** Only what ran whole counts as passed. */
function judge(runs: ScriptRun[]): Pick<LocalBuild, 'outcome' | 'reason'> {
  if (runs.some(({ outcome }) => outcome === 'failed')) return { outcome: 'failed', reason: null };
  const left = runs.find(({ outcome }) => outcome === 'not_checked');
  return left ? { outcome: 'not_checked', reason: left.reason } : { outcome: 'passed', reason: null };
}
