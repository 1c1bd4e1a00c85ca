/*
 * Ties each kind of background job to the function that does it and to the rules for running it:
 * whether it costs money, whether it can be resumed, and what to tell the user when it is cut
 * short. The table is checked with `satisfies`, which keeps the exact type of every function. The
 * types at the end read payloads and results from there, so a changed signature reaches the
 * callers without a second declaration.
 */
import type { JobKind } from '#engine/storage/control/jobs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { checkForAlerts } from './alerts/alert-checks.ts';
import { deliverWebhook } from './alerts/deliveries/deliver-webhook.ts';
import { exportBackup, restoreBackup, verifyBackup } from './backup/backup-jobs.ts';
import { runNightlyBackup } from './backup/nightly-backup.ts';
import { backfillSearches } from './collect/search-console/backfill.ts';
import { takeSnapshots } from './collect/snapshots.ts';
import { crawlSite } from './crawl/crawl-site.ts';
import { doDueWork } from './jobs/do-due-work.ts';
import type { JobTable } from './jobs/job.ts';
import { runAudit } from './paid/buy/run-audit.ts';
import { runConfirmed } from './paid/buy/run-confirmed.ts';
import { collectResults } from './paid/collect/collect-results.ts';
import { exportMonth } from './reports/monthly/export-month.ts';
import { exportReport } from './reports/monthly/export-report.ts';
import { exportSite } from './site-export/export-site.ts';
import { removeSite } from './site-removal/remove-site.ts';
import { checkSubmission } from './work-orders/submission/check-submission.ts';

/**
 * For work that no schedule takes up again, such as exports, backups made by hand and the
 * backfill, and for snapshots and crawls of prospects' sites.
 */
const AGAIN = 'Start it again if it is still needed.';
/**
 * For work that comes round again on a schedule. Snapshots and crawls get it too, unless the site
 * is a prospect's; a job without a site counts as scheduled.
 */
const BY_ITSELF = 'The next scheduled run makes up for it.';
/** Prospects' sites are looked at only when somebody asks for it. */
const byItselfForClients = (site: SiteRow | null) =>
  site?.cadence_mode === 'prospect_only' ? AGAIN : BY_ITSELF;
/**
 * Shared by the three paid kinds that `runConfirmed` does. The audit is paid as well but has a
 * wording of its own. None of them is resumable, so the user has to price the rest anew and no
 * money is spent unasked.
 */
const PAID =
  'What was already sent is charged, and its results can be collected for free. Price the run again to do the rest.';

/**
 * The service's kinds of background work. Each domain gives its function here. The function has to declare what it
 * answers, since the types of `JobRunner.start` are made from this table.
 */
export const jobKinds = {
  snapshot: { paid: false, resumable: false, ifInterrupted: byItselfForClients, run: takeSnapshots },
  gsc_backfill: { paid: false, resumable: true, ifInterrupted: AGAIN, run: backfillSearches },
  crawl: { paid: false, resumable: false, ifInterrupted: byItselfForClients, run: crawlSite },
  dfs_run: { paid: true, resumable: false, ifInterrupted: PAID, run: runConfirmed },
  dfs_collect: { paid: false, resumable: false, ifInterrupted: BY_ITSELF, run: collectResults },
  geo_grid: { paid: true, resumable: false, ifInterrupted: PAID, run: runConfirmed },
  visibility_batch: { paid: true, resumable: false, ifInterrupted: PAID, run: runConfirmed },
  prospect_audit: {
    paid: true,
    resumable: false,
    ifInterrupted:
      'Price it again to have the rest done. What was bought before is charged once, and its results are collected for free.',
    run: runAudit,
  },
  work_order_submit: {
    paid: false,
    resumable: true,
    ifInterrupted: 'Submit the Work Order again.',
    run: checkSubmission,
  },
  report_export: {
    paid: false,
    resumable: false,
    ifInterrupted: AGAIN,
    waitsForSite: false,
    run: exportReport,
  },
  backup_export: { paid: false, resumable: false, ifInterrupted: AGAIN, run: exportBackup },
  backup_verify: { paid: false, resumable: false, ifInterrupted: AGAIN, run: verifyBackup },
  backup_restore: { paid: false, resumable: false, ifInterrupted: AGAIN, run: restoreBackup },
  run_due: { paid: false, resumable: false, ifInterrupted: BY_ITSELF, run: doDueWork },
  report_month_export: { paid: false, resumable: false, ifInterrupted: AGAIN, run: exportMonth },
  site_export: { paid: false, resumable: false, ifInterrupted: AGAIN, run: exportSite },
  site_purge: {
    paid: false,
    resumable: true,
    ifInterrupted: 'Remove the site again to finish its removal.',
    notCancellable: 'A site removal cannot be stopped once it has started; it finishes even after a restart.',
    run: removeSite,
  },
  alert_checks: { paid: false, resumable: false, ifInterrupted: BY_ITSELF, run: checkForAlerts },
  webhook_delivery: { paid: false, resumable: true, ifInterrupted: BY_ITSELF, run: deliverWebhook },
  backup_nightly: { paid: false, resumable: false, ifInterrupted: BY_ITSELF, run: runNightlyBackup },
} satisfies JobTable;

/**
 * Looking up the table by any `JobKind` compiles only while every kind has an entry, so a new kind
 * without one is caught here.
 */
type Run<Kind extends JobKind> = (typeof jobKinds)[Kind]['run'];

/**
 * The first parameter of the job's function; the second is its helpers. `attemptJob` parses the
 * stored payload without checking it against this type, so only the compiler holds callers to it.
 */
export type JobPayload<Kind extends JobKind> = Parameters<Run<Kind>>[0];
/**
 * What the function's promise resolves to: for `run_due` that is `DueRunResult`. It is stored as
 * JSON, so a result should hold only what JSON can carry.
 */
export type JobResult<Kind extends JobKind> = Awaited<ReturnType<Run<Kind>>>;
