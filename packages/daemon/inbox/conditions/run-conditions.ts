import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunKind, CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { sourceResultsSince } from '../../collect/source-result.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import { type Missing, readMissing } from '../../missing/missing.ts';
import { isOfPresentAddress } from '../../sites/present-address.ts';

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
  'google_not_connected',
  'google_access_expired',
  'keyring_locked',
  'keyring_no_service',
  'keyring_no_default_keyring',
  'keyring_no_answer',
];

/** What an expired certificate keeps from being read, by this computer and by Google. */
const CERTIFICATE_REASONS = ['tls_failure', 'google_page_failed'];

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
     WHERE status IN ('partial', 'failed') AND NOT EXISTS (
       SELECT 1 FROM collection_runs AS later
       WHERE later.site_uid = run.site_uid AND later.run_kind = run.run_kind AND later.status <> 'running'
         AND (later.started_at, later.id) > (run.started_at, run.id)
     )`,
  );
  const othersOf = Map.groupBy(others, ({ site_uid }) => site_uid);
  return latest.flatMap((run) => {
    const site = sites.get(run.site_uid);
    const told = othersOf.get(run.site_uid) ?? [];
    const missing = missingOf(run)?.filter((each) => !isPutRight(each, run, told));
    const isUnreachable = told.some(({ kind }) => kind === 'site_unreachable');
    if (!site || !missing?.length || isUnreachable || hasComeSince(workspace, run)) return [];
    if (!isOfPresentAddress(run, site)) return [];
    const untold = missing.filter((each) => !isTold(each, run.site_uid, told));
    const name = RUNS[run.run_kind];
    return condition(site, {
      id: runKey(run.site_uid, run.run_kind),
      kind: 'run_failed',
      severity: 'medium',
      title: run.status === 'failed' ? `The last ${name} failed` : `The last ${name} has gaps`,
      detail: (untold.length > 0 ? untold : missing).map(({ text }) => text).join(' '),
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

/** Whether another entry tells what is in the way, and where to put it right. */
function isTold({ reason }: Missing, siteUid: string, others: readonly Condition[]): boolean {
  const key = `finding:${siteUid}:${reason}:`;
  const isCertificates = CERTIFICATE_REASONS.includes(reason);
  return (
    SIGN_IN_REASONS.includes(reason) ||
    others.some(
      ({ id, kind }) => `${id}:`.startsWith(key) || (isCertificates && kind === 'certificate_expired'),
    )
  );
}

/** Whether a setting that kept a snapshot from a source was changed since. Paid checks make no entry for theirs. */
function isPutRight(missing: Missing, run: CollectionRunRow, others: readonly Condition[]): boolean {
  const isSetting = run.run_kind === 'daily_free' && missing.reason.startsWith('site_settings:');
  return isSetting && !isTold(missing, run.site_uid, others);
}

/** Null when nothing is wrong: it was cut short, or waits only for Google's limits. */
function missingOf({ summary_json }: CollectionRunRow): Missing[] | null {
  const { missing, postponed, failedCount, totalDays, interrupted_reason } = safeJsonObject(summary_json);
  if (interrupted_reason) return null;
  if (Array.isArray(missing) && missing.length > 0) return readMissing(missing);
  if (Array.isArray(postponed) && postponed.length > 0) return null;
  const text = failedCount ? `${failedCount} of ${totalDays} days are still missing.` : 'It left no reason.';
  return [{ reason: 'other', text }];
}

/** Whether the sources have been asked again since, and each has given everything. */
function hasComeSince(
  workspace: WorkspaceStore,
  { site_uid: siteUid, run_kind, finished_at }: CollectionRunRow,
): boolean {
  // No source has anything of what a crawl reads, or of what is paid for.
  if (finished_at === null || run_kind === 'full_audit' || run_kind === 'dfs_paid') return false;
  const results = sourceResultsSince(workspace, siteUid, addDays(finished_at.slice(0, 10), -1));
  return results.some(({ at }) => at > finished_at) && results.every(({ missing }) => missing.length === 0);
}
