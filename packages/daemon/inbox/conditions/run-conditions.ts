import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunKind, CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { reasonOf } from '../../collect/collector.ts';
import { sourceResultsSince } from '../../collect/source-result.ts';
import { keyringRefusal } from '../../secrets/keyring-refusal.ts';
import { googleError } from '../../sources/google/google-problems.ts';
import { type Condition, condition } from '../condition.ts';
import { ongoing } from '../occurrence.ts';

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

/** The site's latest run of each kind, where it left something out that the next one won't bring by itself. */
export function runConditions(workspace: WorkspaceStore, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  const latest = all<LatestRun>(
    workspace.db,
    `SELECT run.*, (
       SELECT max(finished_at) FROM collection_runs AS earlier
       WHERE earlier.site_uid = run.site_uid AND earlier.run_kind = run.run_kind AND earlier.status = 'ok'
     ) AS last_ok_at
     FROM collection_runs AS run
     WHERE status IN ('partial', 'failed') AND id IN (
       SELECT max(id) FROM collection_runs WHERE status <> 'running' GROUP BY site_uid, run_kind
     )
     -- A site that doesn't answer has an entry that says so.
     AND NOT EXISTS (
       SELECT 1 FROM crawl_findings AS finding
       WHERE finding.site_uid = run.site_uid AND finding_kind = 'site_unreachable' AND resolved_at IS NULL
     )`,
  );
  const told = toldOfSettings(workspace);
  return latest.flatMap((run) => {
    const site = sites.get(run.site_uid);
    const missing = missingOf(run, told);
    if (!site || missing === null || hasComeSince(workspace, run)) return [];
    const name = RUNS[run.run_kind];
    return condition(site, {
      id: runKey(run.site_uid, run.run_kind),
      kind: 'run_failed',
      severity: 'medium',
      title: run.status === 'failed' ? `The last ${name} failed` : `The last ${name} has gaps`,
      detail: missing,
      occurrence: ongoing(1, run.last_ok_at),
      focus: inboxFocus.run(run.id),
    });
  });
}

export function runKey(siteUid: string, kind: CollectionRunKind): string {
  return `run:${siteUid}:${kind}`;
}

/** Null when nothing is wrong: it was cut short, waits for Google's limits, or misses what another entry tells of. */
function missingOf({ summary_json }: CollectionRunRow, told: ReadonlySet<unknown>): string | null {
  const { missing, postponed, failedCount, totalDays, interrupted_reason } = safeJsonObject(summary_json);
  if (interrupted_reason) return null;
  if (Array.isArray(missing) && missing.length > 0) {
    return missing.filter((reason) => !told.has(reason)).join(' ') || null;
  }
  if (Array.isArray(postponed) && postponed.length > 0) return null;
  return failedCount ? `${failedCount} of ${totalDays} days are still missing.` : 'It left no reason.';
}

/** Reasons that have an entry of their own: for the whole workspace, or for a setting of the site. */
function toldOfSettings({ db }: WorkspaceStore): ReadonlySet<string> {
  const settings = all<{ title: string; detail: string }>(
    db,
    `SELECT title, detail FROM crawl_findings WHERE finding_kind = 'site_settings' AND resolved_at IS NULL`,
  );
  return new Set([...SIGN_IN_REASONS, ...settings.map(({ title, detail }) => `${title} ${detail}`.trim())]);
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
