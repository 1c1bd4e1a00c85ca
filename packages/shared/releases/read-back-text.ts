/*
 * Words a release's read-back: one headline, the test that decided it, what is still missing and
 * when to expect an answer. `explainReadBack` puts these together from the smaller functions,
 * which are exported for use on their own too. Whether the verdict is a call, worked or regressed,
 * steers most of it: a call looks for a deciding test and hides the blockers, anything else lists
 * them. Figures go through `trimNumber`, so rounding and the handling of zero are the same
 * throughout. Nothing here keeps state.
 */
import { plainDate } from '../plain-date.ts';
import { plainDateRange } from '../plain-date-range.ts';
import type {
  ReadBackMetric,
  ReadBackBlocker as StoredBlocker,
  ReadBackMetricTest as StoredMetricTest,
} from './read-back.ts';
import type { ReleaseVerdictCard } from './release-verdict-card.ts';

/** A release's read-back as people read it. What is not known stays null, for the caller to mark as missing. */

/** Reasons and tests may be newer than these words. */
export interface ReadBackBlocker extends Pick<StoredBlocker, 'metric' | 'have' | 'need'> {
  reason: string;
  unit: string | null;
}
/**
 * `test` and `outcome` are left out to be declared again as plain strings. The other omitted
 * fields are not needed for the wording, so callers need not supply them.
 */
export interface ReadBackMetricTest
  extends Omit<StoredMetricTest, 'test' | 'outcome' | 'dispersion' | 'effective_counts' | 'floor'> {
  test: string;
  outcome: string;
}

export interface ReadBackInput
  extends Pick<
    ReleaseVerdictCard,
    'verdict' | 'isFinal' | 'readyDate' | 'windowDays' | 'preStart' | 'preEnd' | 'postStart' | 'postEnd'
  > {
  blockers: readonly ReadBackBlocker[];
  metricTests: readonly ReadBackMetricTest[];
}

export interface ReadBackExplanation {
  headline: string;
  decidedBy: ReadBackMetricTest | null;
  /**
   * Null unless all four window dates are known.
   */
  windows: string | null;
  /** What still stands between the read-back and a verdict, a line each. */
  missing: string[];
  readiness: string | null;
  /**
   * True only for a verdict of worked or regressed that may still change; an inconclusive one is
   * never provisional.
   */
  provisional: boolean;
}

export const METRIC_LABEL: Record<ReadBackMetric, string> = {
  clicks: 'Clicks per day',
  impressions: 'Impressions per day',
  ctr: 'Click-through rate',
  position: 'Average position',
};

export const TEST_LABEL: Record<string, string> = {
  exact_conditional_poisson_rate: 'exact Poisson rate test',
  fisher_exact: "Fisher's exact test",
  welch_t_weighted_daily_position: "Welch's t-test on daily positions",
};

/**
 * The headline tries the most telling form first: the deciding test, then a call without one, then
 * waiting for data, then no decisive change. The call has to be checked before the last two, or a
 * signed-off verdict without a stored test would read as undecided.
 */
export function explainReadBack(input: ReadBackInput): ReadBackExplanation {
  const { verdict, isFinal } = input;
  const windows = windowsText(input);
  const isCall = isVerdictCall(input);
  const decidedBy = isCall ? decidingTest(input) : null;
  const during = windows === null ? '' : `, ${windows}`;
  const headline = () => {
    if (decidedBy) {
      const { test, alpha } = decidedBy;
      // An alpha of 0.05 becomes "5", and 0.025 would keep its decimal as "2.5".
      const level = trimNumber(alpha * 100, 1);
      return `${describeChange(decidedBy)}${during}. That is more than the ${formatReadBackThreshold(decidedBy)} that counts as meaningful and passed the ${readBackTestLabel(test)} at the ${level}% level.`;
    }
    if (isCall) return `Signed off as ${verdict}; no test result is stored for this verdict.`;
    if (verdict === 'waiting_gsc_lag') return 'Waiting for final Search Console data after the release.';
    return windows === null ? 'No decisive change yet.' : `No decisive change${during}.`;
  };
  return {
    headline: headline(),
    decidedBy,
    windows,
    missing: isCall ? [] : input.blockers.map(describeReadBackBlocker),
    readiness: readinessText(input),
    provisional: isCall && !isFinal,
  };
}

/** The first decisive test in the verdict's own direction, by preference the one of the primary metric. */
function decidingTest({ verdict, metricTests }: ReadBackInput): ReadBackMetricTest | null {
  // Everything but "worked" is taken as regressed here, so this may only be called once
  // `isVerdictCall` has said yes.
  const wanted = verdict === 'worked' ? 'improved' : 'regressed';
  const agreeing = metricTests.filter((test) => test.outcome === 'decisive' && test.direction === wanted);
  return agreeing.find(({ role }) => role === 'primary') ?? agreeing[0] ?? null;
}

/** Whether the verdict says how it went, rather than that nobody can tell. */
function isVerdictCall({ verdict }: Pick<ReadBackInput, 'verdict'>): boolean {
  return verdict === 'worked' || verdict === 'regressed';
}

export function readinessText(
  input: Pick<ReadBackInput, 'verdict' | 'isFinal' | 'readyDate' | 'blockers'>,
): string | null {
  const { isFinal, readyDate, blockers } = input;
  const isCall = isVerdictCall(input);
  // Once final, only an undecided verdict with blockers has anything to say; the ready date no
  // longer matters.
  if (isFinal) {
    return isCall || blockers.length === 0 ? null : 'Waiting for more data will not resolve this.';
  }
  if (readyDate === null) return 'Expected to resolve as more data arrives; the date is not known yet.';
  // Text that does not read as a date is shown as it stands: "Expected to be ready soon."
  const date = plainDate(readyDate) ?? readyDate;
  return isCall
    ? `Provisional: final once the full window is in, expected ${date}.`
    : `Expected to be ready ${date}.`;
}

export function windowsText({
  windowDays,
  preStart,
  preEnd,
  postStart,
  postEnd,
}: Pick<ReadBackInput, 'windowDays' | 'preStart' | 'preEnd' | 'postStart' | 'postEnd'>): string | null {
  // An empty string counts as missing, just like null.
  if (!preStart || !preEnd || !postStart || !postEnd) return null;
  const range = (start: string, end: string) => plainDateRange(start, end) ?? `${start} to ${end}`;
  const [before, after] = [range(preStart, preEnd), range(postStart, postEnd)];
  return `${windowDays} days before (${before}) compared with ${windowDays} days after (${after})`;
}

/**
 * Words the change by its effect and adds the two values only when both are known: 12.3, 17.5 and
 * 0.42 give "Clicks per day rose 42% (12.3 to 17.5)".
 */
export function describeChange(test: ReadBackMetricTest): string {
  const { metric, effect } = test;
  const label = readBackMetricLabel(metric);
  const before = formatReadBackValue(metric, test.pre_value);
  const after = formatReadBackValue(metric, test.post_value);
  const between = before !== null && after !== null ? ` (${before} to ${after})` : '';
  if (effect.value === null) {
    // A start of zero allows no relative change, so the effect is null though the metric did move.
    // Zero is no real position, so there the text stays at "changed".
    if (metric === 'position' || !effect.baseline_zero) return `${label} changed${between}`;
    return `${label} went from none${after === null ? '' : ` to ${after}`}`;
  }
  if (metric === 'position') {
    // A smaller position is nearer the top, so a negative effect is the good direction. The sign
    // goes into the verb, and the amount is given without it.
    const change = effect.value < 0 ? 'improved' : 'worsened';
    return `${label} ${change} by ${places(Math.abs(effect.value))}${between}`;
  }
  return `${label} ${riseOrFall(effect.value)}${between}`;
}

function riseOrFall(change: number): string {
  // The change is a fraction, so -0.08 reads "fell 8%". Zero counts as a rise.
  return `${change >= 0 ? 'rose' : 'fell'} ${trimNumber(Math.abs(change) * 100, 0)}%`;
}

/** Whether the change is there, and only its cause is unclear. */
export function isTakenBack({ reason, unit }: Pick<ReadBackBlocker, 'reason' | 'unit'>): boolean {
  // The unit tells the two uses of this reason apart: with "effect", `have` is the size of the
  // change itself, not a p-value.
  return reason === 'not_significant' && unit === 'effect';
}

export function describeReadBackBlocker(blocker: ReadBackBlocker): string {
  const { reason, metric, unit, have, need } = blocker;
  // Without both numbers there is no "9 of 14" to show, so the phrase becomes "Not enough baseline
  // days"; the rest of the sentence fits either form.
  const count = (of: string) =>
    have === null || need === null
      ? `Not enough ${of}`
      : `${trimNumber(have, 0)} of ${trimNumber(need, 0)} ${of}`;
  const label = metric === null ? 'the change' : readBackMetricLabel(metric);
  // The label opens a sentence, while this form stands inside one, so only its first letter is
  // lowered: "click-through rate".
  const change = label.charAt(0).toLowerCase() + label.slice(1);
  switch (reason) {
    case 'insufficient_baseline_days':
      return `${count('baseline days')} before the release have Search Console data.`;
    case 'insufficient_post_days':
      return `${count('days')} after the release have Search Console data.`;
    case 'awaiting_final_post_days':
      return `${count('days')} after the release have final Search Console data.`;
    case 'insufficient_impressions':
      return `${count('impressions')} in the busier window.`;
    case 'insufficient_clicks':
      return `${count('clicks')} across both windows.`;
    case 'not_significant':
      if (isTakenBack(blocker)) {
        // An effect without a number means a rise from zero, which has no percentage.
        const moved = have === null ? 'rose from none' : riseOrFall(have);
        return `${label} ${moved}, but that may well have happened without this release.`;
      }
      return `The change in ${change} is within normal day-to-day variation; it did not pass the test.`;
    case 'effect_too_small':
      if (have === null || need === null)
        return `The change in ${change} is too small to count as meaningful.`;
      // Positions are told in places and must not reach the percentage below, where a move of 1.5
      // would read as 150%.
      if (unit === 'effect' && metric === 'position') {
        return `${label} moved ${places(have)}; a move of ${trimNumber(need, 1)} counts as meaningful.`;
      }
      return `The change in ${change} is ${trimNumber(have * 100, 0)}%; ${trimNumber(need * 100, 0)}% counts as meaningful.`;
    case 'mixed_signals':
      return 'The metrics moved in different directions.';
    default:
      // A reason without a sentence of its own is still readable: "moon_in_the_way" becomes "moon
      // in the way".
      return reason.replaceAll('_', ' ');
  }
}

export function readBackMetricLabel(metric: string): string {
  // The cast only satisfies the index type. An unknown metric finds no label and is shown by its
  // own name.
  return METRIC_LABEL[metric as ReadBackMetric] ?? metric;
}

export function readBackTestLabel(test: string): string {
  return TEST_LABEL[test] ?? test.replaceAll('_', ' ');
}

export function formatReadBackValue(metric: string, value: number | null): string | null {
  if (value === null || !Number.isFinite(value)) return null;
  if (metric === 'ctr') return `${trimNumber(value * 100, 2)}%`;
  // Counts from 100 up lose their decimal, while a position keeps it at any size: 150.4 clicks
  // read "150", a position of 123.45 reads "123.5".
  return trimNumber(value, metric !== 'position' && value >= 100 ? 0 : 1);
}

export function formatReadBackEffect({ effect }: Pick<ReadBackMetricTest, 'effect'>): string | null {
  const { kind, value } = effect;
  if (value === null || !Number.isFinite(value)) return null;
  const isMove = kind === 'absolute_change';
  const change = isMove ? trimNumber(value, 1) : trimNumber(value * 100, 0);
  // The sign is chosen after rounding, so a change of 0.004 reads "0%" and not "+0%". A minus is
  // already part of the text.
  return `${Number(change) > 0 ? '+' : ''}${change}${isMove ? ' positions' : '%'}`;
}

export function formatReadBackThreshold({ effect }: Pick<ReadBackMetricTest, 'effect'>): string {
  const { kind, threshold } = effect;
  if (kind === 'relative_change') return `${trimNumber(threshold * 100, 0)}%`;
  return `${trimNumber(threshold, 1)} ${threshold === 1 ? 'position' : 'positions'}`;
}

export function formatPValue(p: number | null): string | null {
  if (p === null || !Number.isFinite(p)) return null;
  // Four decimals would turn a smaller value into "0", which would claim more than the test can
  // say.
  return p < 0.0001 ? '< 0.0001' : trimNumber(p, 4);
}

/** At most so many decimals, and none that say nothing. */
export function trimNumber(value: number, decimals: number): string {
  // Adding 0 turns the -0 that a small negative value rounds to into 0.
  return String(Number(value.toFixed(decimals)) + 0);
}

function places(count: number): string {
  // The rounded text decides between singular and plural, so 1.04 gives "1 place" and not "1
  // places".
  const text = trimNumber(count, 1);
  return `${text} ${text === '1' ? 'place' : 'places'}`;
}
