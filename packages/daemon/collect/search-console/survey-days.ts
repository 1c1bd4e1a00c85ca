import {
  datesListedEarlier,
  datesWithoutPages,
  datesWithoutSearches,
  hasSearches,
  nonFinalDates,
  readSince,
} from '#engine/storage/warehouse/coverage.ts';
import { getDailySiteTotals } from '#engine/storage/warehouse/daily-figures.ts';
import { type MetricRow, UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { addDays } from '#shared/calendar-day.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { LONGEST_DAYS_BEHIND } from '../../sites/is-search-stale.ts';
import { type RecentDays, recentDays } from '../../sources/google/search-analytics.ts';
import { fetchTotals, type Totals } from './fetch-days.ts';
import { finishedThrough, isLateWithOthers, saveFinished } from './finished-through.ts';
import { completeDays } from './missing-days.ts';
import type { SearchTarget } from './search-target.ts';

/** Which days to look at, once it is known which is the latest that Google may have finished. */
export type Choice = (latest: string) => {
  /** From here on what is stored is compared with what Google says now. */
  startDate: string;
  /** The days that aren't collected yet, latest first. */
  missing: string[];
};

/** What Google has to say of a property's days, as far as it isn't stored. */
export interface Survey {
  /** The totals of all days that were looked at. */
  totals: Totals;
  /**
   * Up to here, a day without searches had none. After it, Google may only not show them yet. Null for a property of
   * which it has never shown anything.
   */
  settledThrough: string | null;
  missing: string[];
  /** Days that Google has corrected since they were stored, or that were stored before it showed them. */
  changed: string[];
}

/** Google finishes a day two to three days later. */
const USUAL_DAYS = 3;
/** By then Google has counted a day, however late it is: whoever has few sites can have lost the searches of all of them. */
const COUNTED_AFTER_DAYS = 28;
/** So long a day is left alone whose pages or searches Google doesn't list. */
const ABOUT_A_DAY_MS = 20 * HOUR_MS;
/** The same figure of two answers may differ in its last digits. */
const SAME_POSITION = 0.01;

/** Compares what is stored of a property with what Google says now. It takes three requests, however many the days. */
export async function surveyDays(
  service: ServiceContext,
  target: SearchTarget,
  choose: Choice,
  signal: AbortSignal,
): Promise<Survey> {
  const { gsc } = service.stores;
  const recent = await recentDays(service, target.property, signal);
  const today = pacificDateOf(new Date());
  const latest = addDays(recent.firstUnfinished ?? addDays(today, 1 - USUAL_DAYS), -1);
  const { startDate, missing } = choose(latest);
  const totals = await fetchTotals(service, target, { startDate, endDate: latest }, signal);
  const settledThrough = settle(service, target, recent, latest, totals);

  const early = new Set(nonFinalDates(gsc, target.sourceId, latest));
  const isSettled = (date: string) => settledThrough !== null && date <= settledThrough;
  return {
    totals,
    settledThrough,
    // Those that Google doesn't show yet are noted down once.
    missing: missing.filter((date) => isSettled(date) || !early.has(date)),
    changed: changedDays(service, target, totals, startDate, latest, isSettled),
  };
}

function settle(
  { stores }: Stored,
  { sourceId, property }: SearchTarget,
  { firstUnfinished, withSearches }: RecentDays,
  latest: string,
  totals: Totals,
): string | null {
  const { gsc, control } = stores;
  const today = pacificDateOf(new Date());
  const longAgo = addDays(today, -LONGEST_DAYS_BEHIND);
  const lastShown = [...totals.page.keys()].sort().at(-1);
  if (!lastShown && !hasSearches(gsc, sourceId)) {
    // A property that is new to Google shows nothing at all at first, and then everything at once.
    const since = readSince(gsc, sourceId);
    if (since === null || pacificDateOf(new Date(since)) > longAgo) return null;
  }
  // A day that has searches, but not among the final ones, isn't finished, whatever else Google says.
  const late = [...withSearches].filter((date) => date > (lastShown ?? '') && date <= latest).sort()[0];
  const finished = late ? addDays(late, -1) : latest;
  // It works on the days of all properties alike, so one with recent searches tells how far it is with the others.
  saveFinished(control, firstUnfinished ? finished : (lastShown ?? ''), today);
  const known = finishedThrough(control, today);
  const isLate =
    known >= addDays(today, -COUNTED_AFTER_DAYS) && isLateWithOthers(gsc, property, known, longAgo);
  const settled = known >= longAgo || isLate ? known : longAgo;
  return [settled, finished].sort()[0]!;
}

function changedDays(
  { stores }: Stored,
  target: SearchTarget,
  totals: Totals,
  startDate: string,
  endDate: string,
  isSettled: (date: string) => boolean,
): string[] {
  const { gsc } = stores;
  const { siteUid, sourceId, filterScope } = target;
  const stored = getDailySiteTotals(gsc, siteUid, { sourceId, startDate, endDate });
  const storedBy = (kind: 'property' | 'page', scope: string) =>
    new Map(
      stored
        .filter(({ anchor_kind, filter_scope }) => anchor_kind === kind && filter_scope === scope)
        .map((day) => [day.date, day]),
    );
  const before = { property: storedBy('property', filterScope), page: storedBy('page', UNFILTERED) };
  const yesterday = isoUtcNow(new Date(Date.now() - ABOUT_A_DAY_MS));
  const lately = { startDate: addDays(endDate, -LONGEST_DAYS_BEHIND), endDate };
  const incomplete = datesWithoutPages(gsc, sourceId, { startDate, endDate }, yesterday)
    .union(datesWithoutSearches(gsc, sourceId, lately, yesterday))
    .union(datesListedEarlier(gsc, sourceId, lately, yesterday));
  const hasChanged = (date: string) => {
    const page = totals.page.get(date);
    // What Google once showed and doesn't any more is kept: it forgets days, but never had none of them.
    if (!page) return !before.page.has(date) && !isSettled(date);
    return (
      incomplete.has(date) ||
      differ(page, before.page.get(date)) ||
      differ(totals.property.get(date), before.property.get(date))
    );
  };
  return [...completeDays(gsc, target, startDate, endDate)].filter(hasChanged).sort().reverse();
}

function differ(now: MetricRow | undefined, before: MetricRow | undefined): boolean {
  if (!now || !before) return now !== before;
  return (
    now.clicks !== before.clicks ||
    now.impressions !== before.impressions ||
    Math.abs(now.position - before.position) > SAME_POSITION
  );
}
