import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { ReadBackBlocker, ReadBackMetricTest } from '#shared/releases/read-back.ts';
import { explainReadBack } from '#shared/releases/read-back-text.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { chanceWithoutRelease, type Untouched } from './change-without-release.ts';
import {
  countFloor,
  haveClicksMoved,
  METHOD,
  type Periods,
  type TestedPeriods,
  testMetrics,
} from './metric-tests.ts';

/** Google needs so many days until the figures of one are final. */
export const GSC_LAG_DAYS = 3;
const WEEK = 7;
/** The first visits of a new page are those of the days in which people found it, and tell little of the weeks to come. */
const CLICKS_OF_NEW_PAGES = 50;

export interface ReadBackInput {
  releaseDate: string;
  /** The days around the release whose figures are final. One on which nothing was counted has zeros. */
  days: readonly PropertyDay[];
  /** The site's last final day, or null while there is none. */
  dataThrough: string | null;
  today: string;
  /** A length of the periods that somebody asked for, in place of the one that the figures need. */
  windowDays?: number | undefined;
  /** How long the periods may grow until there is enough to count. */
  longest: number;
  untouched: Untouched;
}

/** What became of the search figures after a release, as its card tells it. */
export type ReadBack = Omit<
  ReleaseVerdictCard,
  | 'releaseId'
  | 'label'
  | 'releaseDate'
  | 'commitSha'
  | 'affectedPrefixes'
  | 'freezeActive'
  | 'postCrawlReadDate'
  | 'signedAt'
  | 'evidenceSource'
  | 'provisionalSignedVerdict'
>;

/** How far the read-back is. */
interface Progress {
  /** Final days since the release. */
  reached: number;
  /** The length of the periods now, and the one at which more days change nothing any more. */
  days: number;
  needed: number;
  /** How many of the needed days are final. */
  finalDays: number;
  isFinal: boolean;
  readyDate: string | null;
}

export function readBack(input: ReadBackInput): ReadBack {
  const { releaseDate, dataThrough, today } = input;
  const progress = progressOf(input);
  const { isFinal, readyDate } = progress;
  const isWaiting = !isFinal && periodsOf(input, progress.days).after.length < METHOD.min_window_days;
  const windowDays = isWaiting ? progress.needed : progress.days;
  const periods = periodsOf(input, windowDays);
  const matched = matchedDays(input, windowDays);
  const isTestable = !isWaiting && matched.before.length >= METHOD.min_window_days;
  const metricTests = isTestable
    ? testMetrics(matched).map((test) => heldAgainstRest(test, matched, input.untouched))
    : [];
  const verdict = isWaiting ? 'waiting_gsc_lag' : verdictOf(metricTests);
  const answer: Omit<ReadBack, 'summary'> = {
    verdict,
    windowDays,
    gscLagDays: GSC_LAG_DAYS,
    preStart: addDays(releaseDate, -windowDays),
    preEnd: addDays(releaseDate, -1),
    postStart: isWaiting ? null : addDays(releaseDate, 1),
    postEnd: isWaiting ? null : addDays(releaseDate, windowDays),
    ...compare(isWaiting ? { ...periods, after: [] } : periods, windowDays),
    preKnownDays: periods.before.length,
    postKnownDays: periods.after.length,
    isFinal,
    readyDate,
    daysUntilReady: daysUntil(readyDate, today),
    asOfDate: today,
    siteFinalDataDate: dataThrough,
    blockers: ['worked', 'regressed'].includes(verdict) ? [] : blockersOf(periods, metricTests, progress),
    metricTests,
    method: { ...METHOD, max_window_days: input.longest },
  };
  return { ...answer, summary: explainReadBack(answer).headline };
}

export function daysUntil(day: string | null, today: string): number | null {
  return day === null ? null : Math.max(0, dayNumber(day) - dayNumber(today));
}

/** The periods grow only until there is enough to count, whatever the counts say: looking until they differ finds chance. */
function progressOf(input: ReadBackInput): Progress {
  const { releaseDate, days: known, dataThrough, today } = input;
  const { shortest, longest } = lengthsOf(input);
  // The pages of the last days are listed later than the total by which a site's last day is known.
  const reached = daysFrom(releaseDate, known.at(-1)?.date);
  const whole = wholeWeeks(reached);
  let days = Math.min(whole, shortest);
  const leastClicks = input.longest > METHOD.max_window_days ? CLICKS_OF_NEW_PAGES : METHOD.min_clicks;
  const floorOf = (length: number) => countFloor(periodsOf(input, length), leastClicks);
  while (days < Math.min(whole, longest) && !floorOf(days).met) days += WEEK;
  const { have, need, met } = floorOf(days);
  const isEnough = days < METHOD.min_window_days || met;
  const estimate = Math.max(days + WEEK, WEEK * Math.ceil((days * need) / have / WEEK));
  const needed = Math.max(days, shortest, isEnough ? 0 : Math.min(longest, estimate));
  const { before, after } = periodsOf(input, needed);
  const isWhole = days === needed && after.length === days;
  // Figures that begin around the release or after it leave nothing to compare with, whatever is still missing.
  const isHopeless = daysFrom(releaseDate, dataThrough) >= needed && before.length < METHOD.min_window_days;
  const isFinal = isWhole || isHopeless;
  const expected = addDays(releaseDate, needed + GSC_LAG_DAYS);
  // Nobody knows where no figures come in, or that day has come without them.
  const isExpected = dataThrough !== null && expected > today && !isFinal;
  const readyDate = isWhole || isExpected ? expected : null;
  return { reached, days, needed, finalDays: after.length, isFinal, readyDate };
}

/** How short and how long the periods may be: no longer than the figures reach back, unless that is too little anyway. */
function lengthsOf({ releaseDate, days, windowDays, longest }: ReadBackInput) {
  const covered = wholeWeeks(daysFrom(days[0]?.date, releaseDate)) || longest;
  return {
    shortest: Math.min(wholeWeeks(windowDays ?? METHOD.target_window_days), covered),
    longest: Math.min(wholeWeeks(windowDays ?? longest), covered),
  };
}

/** None where a day is unknown, or the later one comes first. */
function daysFrom(earlier: string | undefined, later: string | null | undefined): number {
  return earlier && later ? Math.max(0, dayNumber(later) - dayNumber(earlier)) : 0;
}

/** Other lengths would hold more weekends on one side than on the other. */
function wholeWeeks(days: number): number {
  return WEEK * Math.floor(days / WEEK);
}

function periodsOf({ releaseDate, days }: ReadBackInput, length: number): Periods {
  const [first, last] = [addDays(releaseDate, -length), addDays(releaseDate, length)];
  return {
    before: days.filter(({ date }) => date >= first && date < releaseDate),
    after: days.filter(({ date }) => date > releaseDate && date <= last),
  };
}

/** The days of both periods whose match in the other is known too, so that both hold the same weekdays. */
function matchedDays(input: ReadBackInput, length: number): TestedPeriods {
  const { releaseDate, days } = input;
  const known = new Map(days.map((day) => [day.date, day]));
  const pairs = Array.from({ length }, (_, index) => {
    const before = known.get(addDays(releaseDate, index - length));
    // The release's own weekday comes first before it, and last after it.
    const after = known.get(addDays(releaseDate, index === 0 ? length : index));
    return before && after ? { before, after } : null;
  }).filter((pair) => pair !== null);
  return {
    before: pairs.map(({ before }) => before),
    after: pairs.map(({ after }) => after),
    weeksBefore: periodsOf(input, METHOD.max_window_days).before,
  };
}

/** Takes a verdict back that what the release didn't touch would have had as well. It never makes one. */
function heldAgainstRest(
  test: ReadBackMetricTest,
  periods: TestedPeriods,
  untouched: Untouched,
): ReadBackMetricTest {
  if (test.role !== 'primary' || test.outcome !== 'decisive') return test;
  const p_value = Math.max(test.p_value!, chanceWithoutRelease(periods, untouched));
  if (p_value <= test.alpha) return { ...test, p_value };
  return { ...test, p_value, outcome: 'not_significant', direction: null };
}

function verdictOf(tests: readonly ReadBackMetricTest[]): ReadBack['verdict'] {
  const direction = decidingTest(tests)?.direction;
  if (!direction) return 'inconclusive';
  return direction === 'improved' ? 'worked' : 'regressed';
}

function decidingTest(tests: readonly ReadBackMetricTest[]): ReadBackMetricTest | undefined {
  return tests.find(({ role }) => role === 'primary');
}

/** Sums and changes only of whole periods: a day that is missing is no day without searches. */
function compare({ before, after }: Periods, days: number) {
  const figures = (period: Periods['before']) => {
    const isWhole = period.length === days;
    const { clicks, impressions, position } = searchTotals(period);
    return {
      clicks: isWhole ? clicks : null,
      impressions: isWhole ? impressions : null,
      position,
      ctr: impressions > 0 ? (clicks / impressions) * 100 : null,
      daily: period.length > 0 ? clicks / period.length : null,
    };
  };
  const [pre, post] = [figures(before), figures(after)];
  const change = (from: number | null, to: number | null) =>
    from === null || to === null ? null : to - from;
  const percent = (from: number | null, to: number | null) =>
    from && to !== null ? ((to - from) / from) * 100 : null;
  return {
    preClicks: pre.clicks,
    postClicks: post.clicks,
    clicksDeltaPct: percent(pre.clicks, post.clicks),
    preImpressions: pre.impressions,
    postImpressions: post.impressions,
    impressionsDeltaPct: percent(pre.impressions, post.impressions),
    preAvgPosition: pre.position,
    postAvgPosition: post.position,
    positionDelta: change(pre.position, post.position),
    preCtrPct: pre.ctr,
    postCtrPct: post.ctr,
    ctrDeltaPp: change(pre.ctr, post.ctr),
    preDailyClicksAvg: pre.daily,
    postDailyClicksAvg: post.daily,
  };
}

type Missing = Pick<ReadBackBlocker, 'reason' | 'have' | 'need'> & Partial<ReadBackBlocker>;

function blockersOf(
  { before }: Periods,
  tests: readonly ReadBackMetricTest[],
  { reached, needed, finalDays, isFinal, readyDate }: Progress,
): ReadBackBlocker[] {
  const missing: Missing[] = [];
  if (!isFinal) {
    missing.push({ reason: 'awaiting_final_post_days', unit: 'days', have: finalDays, need: needed });
  }
  if (before.length < METHOD.min_window_days) {
    const need = METHOD.min_window_days;
    const never = {
      needed_window_days: null,
      estimated_additional_days: null,
      resolvable_by_waiting: false,
      ready_date: null,
    };
    missing.push({ reason: 'insufficient_baseline_days', unit: 'days', have: before.length, need, ...never });
  }
  const deciding = decidingTest(tests);
  const unclear = deciding && missingFor(deciding);
  if (unclear) missing.push(unclear);
  return missing.map((blocker) => ({
    metric: null,
    unit: null,
    needed_window_days: isFinal ? null : needed,
    estimated_additional_days: isFinal ? null : Math.max(0, needed - reached),
    resolvable_by_waiting: !isFinal,
    ready_date: isFinal ? null : readyDate,
    ...blocker,
  }));
}

function missingFor(test: ReadBackMetricTest): Missing | null {
  const { metric, outcome, floor, p_value, alpha, effect } = test;
  if (outcome === 'not_significant') {
    // The change itself is there, and no more of it would tell whose doing it is.
    if (haveClicksMoved([test])) {
      return { reason: 'not_significant', metric, unit: 'effect', have: effect.value, need: null };
    }
    return { reason: 'not_significant', metric, unit: 'p_value', have: p_value, need: alpha };
  }
  if (outcome === 'effect_too_small') {
    const have = effect.value === null ? null : Math.abs(effect.value);
    return { reason: 'effect_too_small', metric, unit: 'effect', have, need: effect.threshold };
  }
  if (outcome !== 'insufficient_evidence' || !floor || floor.metric === 'days') return null;
  const { metric: unit, have, need } = floor;
  return { reason: `insufficient_${unit}`, metric, unit, have, need };
}
