/*
 * Brings the stored search history of a site up to date for some months and sums up the result. A
 * survey names the days that are missing or have changed, `collectDays` fetches and stores them,
 * and the diagnosis and the readiness are renewed from that. The summary is then counted from what
 * the store holds, not from what this call fetched. For that, the days that were complete at the
 * outset are handed to `keep`, so that a job that goes on later still counts against the same
 * start.
 */
import { requiredGscPartitions } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getPartitionLog } from '#engine/storage/warehouse/partition-log.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import type { GscBackfillResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type JobHelpers, JobPause } from '../../jobs/job.ts';
import { saveReadiness } from '../../releases/release-readiness.ts';
import { requireSite } from '../../sites/require-site.ts';
import { collectDays } from './collect-days.ts';
import { completeDays, MONTHS_KEPT, missingDays, startOfMonths } from './missing-days.ts';
import { saveDiagnosis } from './save-diagnosis.ts';
import { isWanted, noProperty, type SearchTarget, searchTarget } from './search-target.ts';
import { type Choice, surveyDays } from './survey-days.ts';

export type History = Omit<GscBackfillResult, 'runId'>;

/** The days that a source had before, so that the result is right however often the job was cut short. */
export interface Before extends Pick<SearchTarget, 'sourceId' | 'filterScope'> {
  /**
   * Complete days less those that had changed, since a changed one is to count as collected.
   */
  days: string[];
}

const LOOK_AGAIN_MS = 3 * HOUR_MS;

/** Collects what is missing of some months, or has changed. Other days stay as they are. */
export async function collectHistory(
  siteUid: string,
  months: number,
  before: Before | null,
  keep: (before: Before) => void,
  helpers: JobHelpers,
): Promise<History> {
  const { service, signal, progress } = helpers;
  const { gsc, workspace } = service.stores;
  const target = await searchTarget(service, requireSite(workspace, { siteUid }));
  if (!target) throw noProperty();
  const { sourceId, filterScope } = target;
  const startDate = startOfMonths(months, new Date());
  const choose: Choice = (latest) => ({ startDate, missing: missingDays(gsc, target, startDate, latest) });
  const survey = await surveyDays(service, target, choose, signal);
  const { settledThrough: endDate, missing, changed } = survey;
  // Made once for each source and filter. A resumed job would otherwise take the days of its
  // earlier attempt for old ones and report them as skipped. After a change of property the old
  // list no longer matches and is made anew.
  if (before?.sourceId !== sourceId || before.filterScope !== filterScope) {
    const complete = completeDays(gsc, target, startDate, endDate ?? startDate);
    before = { sourceId, filterScope, days: [...complete.difference(new Set(changed))] };
    // Has to come before the first day is stored, or a job cut short in between would lose its
    // starting point.
    keep(before);
  }

  progress({ done: 0, total: missing.length + changed.length, label: 'Collecting search history' });
  // A day that can't be read is no reason to throw here. If it was missing, it stays incomplete
  // and makes the outcome partial.
  await collectDays(target, survey, helpers, (done) => progress({ done }));
  // The property or the country was changed meanwhile, and whoever changed it wants the history of the new one.
  if (!isWanted(service, target)) return collectHistory(siteUid, months, before, keep, helpers);
  // Asked only after the check above, so that a changed property starts over instead of pausing
  // the job.
  if (endDate === null) throw nothingShown(new Date());

  await saveDiagnosis(service, siteUid);
  await saveReadiness(service, siteUid);
  const history = historyOf(gsc, target, startDate, endDate, new Set(before.days));
  // A shorter span, or one with a gap, says nothing about the whole history and leaves the source
  // unmarked.
  if (history.outcome === 'ok' && months >= MONTHS_KEPT) {
    const at = isoUtcNow();
    await service.storeWork.write('markHistoryComplete', { sourceId, at });
  }
  return history;
}

/** Google shows the figures of a new property after a day or two, and then those of the months before as well. */
function nothingShown(now: Date): JobPause {
  const message = 'Google shows no searches of this property yet. A new one takes a day or two.';
  return new JobPause('rate', new Date(now.getTime() + LOOK_AGAIN_MS), message);
}

/**
 * Of 100 days with 98 complete, 90 of them from before, 8 are collected, 90 skipped and 2 failed,
 * so the outcome is partial.
 */
function historyOf(
  gsc: GscStore,
  target: SearchTarget,
  startDate: string,
  endDate: string,
  before: Set<string>,
): History {
  const { sourceId, filterScope, property } = target;
  const totalDays = datesBetween(startDate, endDate).length;
  const complete = completeDays(gsc, target, startDate, endDate);
  const collected = complete.difference(before);
  const required = requiredGscPartitions(filterScope);
  const partitions = getPartitionLog(gsc, sourceId, { startDate, endDate }).filter(
    ({ date, grain, filter_scope }) =>
      collected.has(date) &&
      required.some((each) => each.grain === grain && each.filterScope === filter_scope),
  );
  // A day has several partitions, so dates are counted, not partitions. One partition with rows is
  // enough to keep its day out of `zeroRowDays`.
  const withRows = new Set(partitions.filter(({ row_count }) => row_count > 0).map(({ date }) => date));
  const truncated = new Set(partitions.filter(({ truncated }) => truncated === 1).map(({ date }) => date));
  const failedCount = totalDays - complete.size;
  return {
    property,
    startDate,
    endDate,
    totalDays,
    collectedDays: collected.size,
    skippedDays: complete.size - collected.size,
    failedCount,
    zeroRowDays: collected.size - withRows.size,
    truncatedDays: truncated.size,
    outcome: failedCount === 0 ? 'ok' : 'partial',
  };
}
