import { alertRounds } from './alerts/alert-checks.ts';
import { morningDigest } from './alerts/morning-digest.ts';
import { nightlyBackup } from './backup/nightly-backup.ts';
import { collectFigures } from './collect/collect-figures.ts';
import { dailySnapshots } from './collect/daily-snapshots.ts';
import { loadHistories } from './collect/search-console/load-histories.ts';
import { resumeHistories } from './collect/search-console/resume-histories.ts';
import { weeklyCrawls } from './crawl/weekly-crawls.ts';
import { weeklyRivalVisits } from './crawl/weekly-rival-visits.ts';
import { hourlySync } from './enquiries/hourly-sync.ts';
import { deleteOldJobs } from './jobs/delete-old-jobs.ts';
import type { DueTask } from './jobs/due-task.ts';
import { askAgainForPages } from './live-checks/index-findings.ts';
import { runBookedInspections } from './live-checks/run-inspections.ts';
import { collectPaidResults } from './paid/collect/collect-results.ts';
import { endLiveHoldsInTime } from './paid/collect/end-live-holds.ts';
import { owedPitches } from './paid/collect/owed-pitches.ts';
import { deleteOldAnswers } from './paid/results/delete-old-answers.ts';
import { restoredLinks } from './publishing/ask-restored-links.ts';
import { followRepositories } from './releases/git/scan-repositories.ts';
import { followReadiness } from './releases/release-readiness.ts';
import { weeklyDigests } from './reports/weekly-digest/weekly-digests.ts';
import { deleteOldReceipts } from './server/delete-old-receipts.ts';
import { deleteOldChecks } from './site-checks/delete-old-checks.ts';
import { finishRemovals } from './site-removal/finish-removals.ts';
import { catchUpWithSettings } from './sites/follow-settings.ts';
import { judgeAnswersAgain } from './visibility/judge-answers-again.ts';
import { endLeasesInTime, releaseHeldOrders } from './work-orders/follow-orders.ts';
import { settleSubmissions } from './work-orders/submission/settle-submissions.ts';

/** Everything the service does of its own accord, in this order. Each domain adds what it has to do, and when. */
export const dueTasks: readonly DueTask[] = [
  // Before the alert rounds, since the next round is what sends the digest.
  morningDigest,
  nightlyBackup,
  alertRounds,
  endLiveHoldsInTime,
  collectPaidResults,
  owedPitches,
  finishRemovals,
  restoredLinks,
  deleteOldJobs,
  deleteOldChecks,
  deleteOldReceipts,
  deleteOldAnswers,
  // Before the snapshots of all sites, which can take most of an hour.
  hourlySync,
  endLeasesInTime,
  releaseHeldOrders,
  settleSubmissions,
  dailySnapshots,
  collectFigures,
  // After the figures that they wait for.
  weeklyDigests,
  resumeHistories,
  weeklyCrawls,
  // After the crawls, which take less time on a new site.
  loadHistories,
  followReadiness,
  followRepositories,
  catchUpWithSettings,
  judgeAnswersAgain,
  runBookedInspections,
  askAgainForPages,
  // Last, since it can take minutes and nothing waits for it.
  weeklyRivalVisits,
];
