import { withOwnCommand } from '#engine/install/own-command.ts';
import { isPaused, type JobKind } from '#engine/storage/control/jobs.ts';
import {
  type CollectionRunKind,
  type CollectionRunRow,
  getLatestFinishedRun,
} from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { InboxTarget, TriageItem } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { jobHomeTarget } from '#shared/inbox/job-home-target.ts';
import { jobKindLabel } from '#shared/job-kind-label.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { alertSettings } from '../../alerts/alert-settings.ts';
import { scheduleSettings } from '../../backup/backup-schedule.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import { ongoing } from '../../conditions/occurrence.ts';
import type { UnfinishedJob } from '../../jobs/unfinished-jobs.ts';
import type { Stored } from '../../service-context.ts';
import { runKey } from './run-conditions.ts';

/** The jobs that keep a collection run for each site, which has the same to tell. */
const RUNS: { readonly [Kind in JobKind]?: CollectionRunKind } = {
  gsc_backfill: 'gsc_backfill',
  crawl: 'full_audit',
  dfs_run: 'dfs_paid',
  geo_grid: 'dfs_paid',
  visibility_batch: 'dfs_paid',
  prospect_audit: 'prospect',
};

/** The jobs that failed, were cut short or wait to try again. */
export function jobConditions(
  { stores }: Stored,
  jobs: readonly UnfinishedJob[],
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  return jobs.flatMap((job) => {
    const { id, kind, state, site_uid: siteUid, error_message, error_next, last_success_at } = job;
    // The runs of a snapshot tell more than its job, and a later one makes up for it.
    if (kind === 'snapshot' || (state !== 'failed' && state !== 'interrupted')) return [];
    const site = siteUid === null ? null : sites.get(siteUid);
    // A site that is being removed shows only there that its removal failed.
    if (site === undefined && kind !== 'site_purge') return [];
    if (!isWanted({ stores }, kind, site)) return [];
    const paused = pauseOf(job);
    // It goes on in a moment, as one does that let other work on its site go first.
    if (paused && paused.resumeAfter <= isoUtcNow()) return [];
    const name = site === undefined ? `${jobKindLabel(kind)} of ${job.site_slug}` : jobKindLabel(kind);
    const focus = inboxFocus.job(id);
    return condition(site ?? null, {
      id: `job:${siteUid ?? 'workspace'}:${kind}`,
      kind: 'job_failed',
      severity: paused ? 'info' : 'medium',
      title: paused ? `${name} is waiting to try again` : `${name} did not finish`,
      detail: withOwnCommand(
        [error_message, error_next, paused && 'It goes on by itself.'].filter(Boolean).join(' '),
      ),
      occurrence: ongoing(1, last_success_at),
      focus,
      ...(paused && { paused }),
      // The site itself tells only of what has failed.
      ...(site && !paused && { target: homeOf(job, site) }),
    });
  });
}

/** The keys of the runs of which a job has more to tell, or which are still under way. */
export function runsOfJobs(workspace: WorkspaceStore, jobs: readonly UnfinishedJob[]): Set<string> {
  return new Set(
    jobs.flatMap((job) => {
      const { kind, site_uid: siteUid } = job;
      const run = RUNS[kind];
      if (siteUid === null || !run) return [];
      // Several kinds of job pay for checks, and the latest run may be another one's.
      return run === 'dfs_paid' && !isOfJob(getLatestFinishedRun(workspace, siteUid, run), job)
        ? []
        : runKey(siteUid, run);
    }),
  );
}

function isOfJob(run: CollectionRunRow | null, { started_at, finished_at }: UnfinishedJob): boolean {
  if (finished_at === null) return true;
  const at = run?.finished_at ?? '';
  return started_at !== null && at >= started_at && at <= finished_at;
}

/** Whether the owner still uses what a job was for. If not, none would ever succeed and take it out of the Inbox. */
function isWanted({ stores }: Stored, kind: JobKind, site: SiteRow | null | undefined): boolean {
  if (kind === 'gsc_backfill') return Boolean(site?.gsc_property);
  // A client's site can't be audited as a prospect's any more.
  if (kind === 'prospect_audit') return !site || site.client_group === 'prospect';
  if (kind === 'webhook_delivery') return alertSettings(stores.control).webhook.enabled;
  return kind !== 'backup_nightly' || scheduleSettings({ stores }).enabled;
}

function homeOf({ id, kind }: UnfinishedJob, { site_uid: siteUid }: SiteRow): InboxTarget {
  const isAudit = kind === 'prospect_audit';
  return jobHomeTarget(kind, siteUid, isAudit ? inboxFocus.prospect(siteUid) : inboxFocus.job(id));
}

function pauseOf(job: UnfinishedJob): TriageItem['paused'] {
  if (!isPaused(job)) return null;
  const { pauseReason: reason, resumeAfter } = JSON.parse(job.result_json!);
  return { reason, resumeAfter };
}
