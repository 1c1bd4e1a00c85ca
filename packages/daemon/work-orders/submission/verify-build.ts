/*
 * Decides whether submitted work builds by asking two sources in turn. The checks on GitHub come
 * first, and their answer is final once one has failed or none is missing or pending. Otherwise
 * the reason they gave no answer is carried along, and a local build decides if the settings allow
 * one. Evidence read from GitHub is returned even when the local build decides.
 */
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type {
  BuildVerification,
  CiEvidence,
  SiteVerificationSettings,
} from '#shared/daemon-registry/build-verification.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { baseOfWork, pushedBase } from '../repository/base-branch.ts';
import { parting } from '../repository/submitted-change.ts';
import type { BuiltChange } from './build/build-commit.ts';
import { buildLocally } from './build/build-locally.ts';
import { readCiChecks } from './ci-checks.ts';

/**
 * The common part of an answer without a result; verifyBuild lays the evidence from GitHub over it
 * where there is some.
 */
const NOT_CHECKED = { outcome: 'not_checked', source: null, ci: null, local: null } as const;

/**
 * Whether the work builds: told by the code host's own checks of it, or else by a build of its release on this computer. An
 * agent's word for it counts for nothing.
 */
export async function verifyBuild(
  site: SiteRow,
  settings: SiteVerificationSettings,
  change: (Omit<BuiltChange, 'pushed'> & { submitted: string }) | null,
  helpers: JobHelpers,
): Promise<BuildVerification> {
  if (!site.repo_path || !change) return notChecked('The site has no linked repository.');
  const ci = await askCi(settings, change.submitted, helpers);
  // Evidence alone is not enough: with a reason beside it, a check is still missing or pending and
  // the local build gets its turn.
  if (ci.evidence && ci.reason === null) {
    const outcome = ci.evidence.failing.length > 0 ? 'failed' : 'passed';
    return { outcome, source: 'ci', notCheckedReason: null, ci: ci.evidence, local: null };
  }
  // The reason from GitHub goes first, since it says more than that nothing is set up. It is null
  // here only when no provider or repository is set.
  if (!settings.localBuild) {
    return {
      ...notChecked(ci.reason ?? "No build check is set up in the site's settings."),
      ci: ci.evidence,
    };
  }
  const { mirror, base } = change;
  // Where no parting is found, the base of the change itself is used.
  const pushed = (await parting(mirror, base, pushedBase(await baseOfWork(mirror, settings)))) ?? base;
  const { outcome, reason, evidence } = await buildLocally(site, settings, { ...change, pushed }, helpers);
  // The outcome is the local build's own, so the source is named only if that build came to a
  // result.
  return {
    outcome,
    source: outcome === 'not_checked' ? null : 'local',
    notCheckedReason: reason,
    ci: ci.evidence,
    local: evidence,
  };
}

function notChecked(reason: string): BuildVerification {
  return { ...NOT_CHECKED, notCheckedReason: reason };
}

/** Without a reason, the checks decide. */
async function askCi(
  settings: SiteVerificationSettings,
  commit: string,
  helpers: JobHelpers,
): Promise<{ evidence: CiEvidence | null; reason: string | null }> {
  const { ciProvider, ciRepo, ciChecks } = settings;
  // No reason is given here, so that verifyBuild can tell a site without such checks from one
  // whose checks gave no answer.
  if (!ciProvider || !ciRepo) return { evidence: null, reason: null };
  if (ciChecks.length === 0) {
    return { evidence: null, reason: "No required check is named in the site's settings." };
  }
  helpers.progress({ label: 'Reading the checks on GitHub' });
  try {
    const evidence = await readCiChecks(settings, commit, helpers);
    // One failed check settles it, whatever the others do: with 'lint' failing and 'test' pending
    // the reason is null and the outcome is 'failed'.
    return { evidence, reason: evidence.failing.length > 0 ? null : whyOpen(evidence) };
  } catch (error) {
    // A cancelled job and unexpected errors must end the job. Other known errors only become the
    // reason, so a local build can still decide.
    if (helpers.signal.aborted || !(error instanceof AppError) || error.code === 'internal') throw error;
    return { evidence: null, reason: error.message };
  }
}

function whyOpen({ missing, pending }: CiEvidence): string | null {
  // Missing checks are told before pending ones, and only one of the two is reported.
  if (missing.length > 0) return `GitHub has no check named ${missing.join(', ')} for this commit.`;
  return pending.length > 0 ? `The check ${pending.join(', ')} on GitHub did not end in time.` : null;
}
