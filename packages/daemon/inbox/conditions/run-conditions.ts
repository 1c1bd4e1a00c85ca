import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunKind, CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { reasonOf } from '../../collect/collector.ts';
import { sourceResultsSince } from '../../collect/source-result.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import { keyringRefusal } from '../../secrets/keyring-refusal.ts';
import { googleError } from '../../sources/google/google-problems.ts';

type LatestRun = CollectionRunRow & { last_ok_at: string | null };

const RUNS: Readonly<Record<CollectionRunKind, string>> = {
  daily_free: 'snapshot',
  gsc_backfill: 'collection of search history',
  full_audit: 'crawl',
  dfs_paid: 'paid check',
  prospect: 'prospect audit',
  canary: 'check of a live page',
  import: 'import',
};

/** The sign-in and the keyring have entries of their own, which stand for all sites. */
const SIGN_IN_REASONS = [
  googleError('not_connected'),
  googleError('access_expired'),
  ...(['locked', 'no_service', 'no_default_keyring', 'no_answer'] as const).map(keyringRefusal),
].map(reasonOf);

/** The site's latest run of each kind, where it left something out that hasn't come since. */
export function runConditions(
  workspace: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
  others: readonly Condition[],
): Condition[] {
  const latest = all<LatestRun>(
    workspace.db,
    `SELECT run.*, (
       SELECT max(finished_at) FROM collection_runs AS earlier
       WHERE earlier.site_uid = run.site_uid AND earlier.run_kind = run.run_kind AND earlier.status = 'ok'
     ) AS last_ok_at
     FROM collection_runs AS run
     WHERE status IN ('partial', 'failed') AND id IN (
       SELECT max(id) FROM collection_runs WHERE status <> 'running' GROUP BY site_uid, run_kind
     )`,
  );
  const unreachable = new Set(ofKind(others, 'site_unreachable').map(({ site_uid }) => site_uid));
  const findings = [...ofKind(others, 'site_settings'), ...ofKind(others, 'gsc_coverage')];
  const told = new Set([
    ...SIGN_IN_REASONS,
    ...findings.map(({ title, detail }) => `${title} ${detail}`.trim()),
  ]);
  return latest.flatMap((run) => {
    const site = sites.get(run.site_uid);
    const missing = missingOf(run);
    if (!site || missing === null || unreachable.has(run.site_uid) || hasComeSince(workspace, run)) return [];
    const untold = missing.filter((reason) => !told.has(reason));
    const name = RUNS[run.run_kind];
    return condition(site, {
      id: runKey(run.site_uid, run.run_kind),
      kind: 'run_failed',
      severity: 'medium',
      title: run.status === 'failed' ? `The last ${name} failed` : `The last ${name} has gaps`,
      detail: (untold.length > 0 ? untold : missing).join(' '),
      // What was put aside for one source comes back when another fails too.
      occurrence: ongoing(untold.length, run.last_ok_at),
      focus: inboxFocus.run(run.id),
      isToldElsewhere: untold.length === 0,
    });
  });
}

export function runKey(siteUid: string, kind: CollectionRunKind): string {
  return `run:${siteUid}:${kind}`;
}

function ofKind(conditions: readonly Condition[], kind: TriageKind): Condition[] {
  return conditions.filter((each) => each.kind === kind);
}

/** Null when nothing is wrong: it was cut short, or waits only for Google's limits. */
function missingOf({ summary_json }: CollectionRunRow): string[] | null {
  const { missing, postponed, failedCount, totalDays, interrupted_reason } = safeJsonObject(summary_json);
  if (interrupted_reason) return null;
  if (Array.isArray(missing) && missing.length > 0) return missing;
  if (Array.isArray(postponed) && postponed.length > 0) return null;
  return [failedCount ? `${failedCount} of ${totalDays} days are still missing.` : 'It left no reason.'];
}

/** Whether the sources have been asked again since, and each has given everything. */
function hasComeSince(
  workspace: WorkspaceStore,
  { site_uid: siteUid, finished_at }: CollectionRunRow,
): boolean {
  if (finished_at === null) return false;
  const results = sourceResultsSince(workspace, siteUid, addDays(finished_at.slice(0, 10), -1));
  return results.some(({ at }) => at > finished_at) && results.every(({ missing }) => missing.length === 0);
}
