import { z } from 'zod';
import type { CiEvidence, SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../../jobs/job.ts';
import { pause } from '../../jobs/pause.ts';
import { askGithub } from '../../sources/github/ask-github.ts';

const ASK_AGAIN_MS = 60_000;
/** By then most builds are over. Each question counts against what GitHub answers in an hour. */
const LONGEST_WAIT_MS = 10 * MINUTE_MS;
const PER_PAGE = 100;
const MOST_PAGES = 10;

const pageSchema = z.object({
  total_count: z.number(),
  check_runs: z.array(
    z.object({
      name: z.string(),
      status: z.string(),
      conclusion: z.string().nullable(),
      head_sha: z.string(),
    }),
  ),
});

type Check = CiEvidence['checks'][number];

/** What the code host's own checks say of a commit. Those that still run are waited for, for some minutes. */
export async function readCiChecks(
  { ciRepo, ciChecks }: SiteVerificationSettings,
  commit: string,
  helpers: JobHelpers,
): Promise<CiEvidence> {
  for (let waitedMs = 0; ; waitedMs += ASK_AGAIN_MS) {
    const checks = await checksOf(ciRepo!, commit, helpers);
    const evidence = judge(ciRepo!, commit, ciChecks, checks);
    // A check appears only once its program has begun.
    const isOver = evidence.failing.length > 0 || evidence.pending.length + evidence.missing.length === 0;
    if (isOver || waitedMs >= LONGEST_WAIT_MS) return evidence;
    await pause(helpers.service.clock, ASK_AGAIN_MS, helpers.signal);
  }
}

async function checksOf(
  repository: string,
  commit: string,
  { service, signal }: JobHelpers,
): Promise<Check[]> {
  const checks: Check[] = [];
  for (let page = 1; page <= MOST_PAGES; page += 1) {
    const path = `commits/${commit}/check-runs?filter=latest&per_page=${PER_PAGE}&page=${page}`;
    const answer = await askGithub(service.http, repository, path, pageSchema, signal);
    checks.push(
      ...answer.check_runs.map(({ name, status, conclusion, head_sha: headSha }) => ({
        name,
        status,
        conclusion,
        headSha,
      })),
    );
    if (answer.check_runs.length < PER_PAGE) break;
  }
  return checks;
}

/** Two programs may run checks of the same name, and then both have to succeed. */
function judge(repo: string, headSha: string, required: string[], all: Check[]): CiEvidence {
  const checks = all.filter((check) => check.headSha === headSha);
  const named = (name: string) => checks.filter((check) => check.name === name);
  const isDone = ({ status }: Check) => status === 'completed';
  const isFailed = (check: Check) => isDone(check) && check.conclusion !== 'success';
  const failing = required.filter((name) => named(name).some(isFailed));
  return {
    provider: 'github_checks',
    repo,
    headSha,
    required,
    checks,
    missing: required.filter((name) => named(name).length === 0),
    failing,
    pending: required.filter((name) => !failing.includes(name) && !named(name).every(isDone)),
    fetchedAt: isoUtcNow(),
  };
}
