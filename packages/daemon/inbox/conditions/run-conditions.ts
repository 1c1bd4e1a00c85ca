import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunKind, CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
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

/** The site's latest run of each kind, where it left something out that the next one won't bring by itself. */
export function runConditions({ db }: WorkspaceStore, sites: ReadonlyMap<string, SiteRow>): Condition[] {
  const latest = all<LatestRun>(
    db,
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
  return latest.flatMap((run) => {
    const site = sites.get(run.site_uid);
    const missing = missingOf(run);
    if (!site || missing === null) return [];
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

/** Null when nothing is wrong: it was cut short, or waits only for Google's limits to be lifted. */
function missingOf({ summary_json }: CollectionRunRow): string | null {
  const { missing, postponed, failedCount, totalDays, interrupted_reason } = safeJsonObject(summary_json);
  if (interrupted_reason) return null;
  if (Array.isArray(missing) && missing.length > 0) return missing.join(' ');
  if (Array.isArray(postponed) && postponed.length > 0) return null;
  return failedCount ? `${failedCount} of ${totalDays} days are still missing.` : 'It left no reason.';
}
