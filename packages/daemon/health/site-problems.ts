import { all } from '#engine/storage/query.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SiteHealthProblem } from '#shared/daemon-registry/outputs/site-health.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { jobKindLabel } from '#shared/job-kind-label.ts';
import { SNAPSHOT_RUN } from '../collect/snapshot-site.ts';
import { listFailedSiteJobs } from '../jobs/failed-jobs.ts';
import type { ServiceContext } from '../service-context.ts';

type Problem = Omit<SiteHealthProblem, 'label'> & { siteUid: string };

/** What has stopped or failed, by site, under the keys and with the focus that it has in the Inbox. */
export function listSiteProblems(
  { stores: { workspace, control } }: ServiceContext,
  latestRuns: CollectionRunRow[],
): Map<string, SiteHealthProblem[]> {
  const stopped = stoppedSources(workspace);
  const unreachable = new Set(
    stopped.filter(({ kind }) => kind === 'site_unreachable').map(({ siteUid }) => siteUid),
  );
  const runs = latestRuns.flatMap((run) => (unreachable.has(run.site_uid) ? [] : (failedRun(run) ?? [])));
  const jobs = listFailedSiteJobs(control)
    // The run of a snapshot tells more than its job, and a later one makes up for it.
    .filter(({ kind }) => kind !== 'snapshot')
    .map(
      ({ id, kind, site_uid, error_message, error_next }): Problem => ({
        siteUid: site_uid!,
        key: `job:${id}`,
        kind: 'job_failed',
        title: `${jobKindLabel(kind)} did not finish`,
        detail: [error_message, error_next].filter(Boolean).join(' '),
        severity: 'medium',
        focus: inboxFocus.job(id),
      }),
    );
  const problems = Map.groupBy([...stopped, ...runs, ...jobs], ({ siteUid }) => siteUid);
  return new Map(
    [...problems].map(([siteUid, own]) => [
      siteUid,
      own.map(({ siteUid: _site, ...problem }) => ({ ...problem, label: INBOX_KINDS[problem.kind].label })),
    ]),
  );
}

/** Of what the workspace's own conditions list, that which keeps data from coming in. */
function stoppedSources({ db }: WorkspaceStore): Problem[] {
  return all<Problem>(
    db,
    `SELECT site_uid AS siteUid, triage_id AS key, kind, title, detail, severity, focus FROM v_triage_inbox`,
  ).filter(({ kind }) => INBOX_KINDS[kind].dataStopped);
}

function failedRun({
  id,
  site_uid: siteUid,
  run_kind,
  status,
  summary_json,
}: CollectionRunRow): Problem | null {
  const { missing, interrupted_reason: wasCutShort } = safeJsonObject(summary_json);
  const reasons = Array.isArray(missing) ? missing : [];
  if (run_kind !== SNAPSHOT_RUN || status === 'ok' || wasCutShort || reasons.length === 0) return null;
  return {
    siteUid,
    key: `run:${siteUid}:${run_kind}`,
    kind: 'run_failed',
    title: status === 'failed' ? 'The last snapshot failed' : 'The last snapshot has gaps',
    detail: reasons.join(' '),
    severity: 'medium',
    focus: inboxFocus.run(id),
  };
}
