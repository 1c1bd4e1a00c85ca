import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import type { ReadBackMethod, ReadBackMetric, ReadBackMetricTest } from '#shared/releases/read-back.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sumOf } from '#shared/sum.ts';
import { dispersion } from './statistics/dispersion.ts';
import { fisherExactTest, poissonRateTest } from './statistics/exact-tests.ts';
import { welchTest } from './statistics/welch-test.ts';

/** What counts as a change: the same for every release, and told with each verdict. */
export const METHOD: ReadBackMethod = {
  summary:
    "Whole weeks before and after the release are compared, without its own day. Clicks per day decide: an exact Poisson rate test tells whether they changed by more than they vary anyway. A few days far from the usual, as in a storm or after an article in a newspaper, count only in part. The change isn't taken for the release's doing where the site's other pages changed as much, where the season explains it by the figures of the year before, or where half of it was there in the week before the release. Where the same searches only lead to other pages of the site than before, or people came from abroad, the whole site has to have changed by these searches as well. The verdict on pages that Google had never shown before is final once they have 50 clicks, or after twelve weeks.",
  alpha_primary: 0.05,
  alpha_secondary: 0.01,
  min_relative_change: 0.2,
  min_position_change: 1,
  min_impressions: 100,
  min_clicks: 20,
  min_position_impressions: 10,
  min_position_days: 7,
  min_window_days: 7,
  target_window_days: 14,
  max_window_days: 28,
  primary_metric: 'clicks',
  // The others follow from how much is searched for, or say the same as the clicks. New content that is also found for
  // more searches, far down, makes the average position worse.
  secondary_metrics: [],
};

/** The days of a release's two periods whose figures are known. For the tests, each has its weekday's match in the other. */
export interface Periods {
  before: readonly PropertyDay[];
  after: readonly PropertyDay[];
}

export interface TestedPeriods extends Periods {
  /** Four weeks before the release, as far as they are known: how much days vary, more of them tell better. */
  weeksBefore: readonly PropertyDay[];
}

type Floor = NonNullable<ReadBackMetricTest['floor']>;
type Measured = Pick<ReadBackMetricTest, 'metric' | 'test' | 'pre_value' | 'post_value' | 'floor'> &
  Partial<Pick<ReadBackMetricTest, 'dispersion' | 'effective_counts'>> & {
    /** Null where there is nothing to compare. */
    p: () => number | null;
  };

export function testMetrics(periods: TestedPeriods): ReadBackMetricTest[] {
  return [
    testRate('clicks', periods),
    testRate('impressions', periods),
    testClickRate(periods),
    testPosition(periods),
  ];
}

/** The first floor that isn't reached, or the last of them. */
export function countFloor({ before, after }: Periods, leastClicks = METHOD.min_clicks): Floor {
  const floor = (metric: Floor['metric'], have: number, need: number) => ({
    met: have >= need,
    metric,
    have,
    need,
  });
  const impressions = Math.max(total(before, 'impressions'), total(after, 'impressions'));
  const busier = floor('impressions', impressions, METHOD.min_impressions);
  return busier.met ? floor('clicks', total(before, 'clicks') + total(after, 'clicks'), leastClicks) : busier;
}

/**
 * Whether the clicks moved by more than chance and enough to matter, whatever came of that: the verdict may have been
 * taken back, or be the owner's.
 */
export function haveClicksMoved(tests: readonly ReadBackMetricTest[]): boolean {
  return tests.some(({ metric, effective_counts: counts, effect, alpha }) => {
    if (metric !== 'clicks' || counts === null) return false;
    const p = poissonRateTest({ count: counts.pre, of: 1 }, { count: counts.post, of: 1 });
    return p <= alpha && Math.abs(effect.value ?? 1) >= effect.threshold;
  });
}

function total(days: readonly PropertyDay[], figure: 'clicks' | 'impressions'): number {
  return sumOf(days, (day) => day[figure]);
}

function testRate(metric: 'clicks' | 'impressions', periods: TestedPeriods): ReadBackMetricTest {
  const { before, after, weeksBefore } = periods;
  const counts = (days: readonly PropertyDay[]) =>
    days.map((day) => ({ date: day.date, count: day[metric] }));
  const { cautiousFactor: factor } = dispersion(counts(weeksBefore), counts(after));
  const effective = (days: readonly PropertyDay[]) => Math.round(total(days, metric) / factor);
  const [pre, post] = [effective(before), effective(after)];
  return judge({
    metric,
    test: 'exact_conditional_poisson_rate',
    pre_value: total(before, metric) / before.length,
    post_value: total(after, metric) / after.length,
    dispersion: factor,
    effective_counts: { pre, post },
    floor: countFloor(periods),
    p: () => poissonRateTest({ count: pre, of: before.length }, { count: post, of: after.length }),
  });
}

function testClickRate(periods: Periods): ReadBackMetricTest {
  const [pre, post] = [periods.before, periods.after].map((days) => ({
    count: total(days, 'clicks'),
    of: total(days, 'impressions'),
  })) as [Share, Share];
  const isShare = ({ count, of }: Share) => of > 0 && count <= of;
  return judge({
    metric: 'ctr',
    test: 'fisher_exact',
    pre_value: pre.of > 0 ? pre.count / pre.of : null,
    post_value: post.of > 0 ? post.count / post.of : null,
    floor: countFloor(periods),
    p: () => (isShare(pre) && isShare(post) ? fisherExactTest(pre, post) : null),
  });
}

type Share = Parameters<typeof fisherExactTest>[0];

function testPosition({ before, after }: Periods): ReadBackMetricTest {
  // On a day with a handful of appearances, the average position is chance.
  const telling = (days: readonly PropertyDay[]) =>
    days.filter((day) => day.impressions >= METHOD.min_position_impressions).map((day) => day.position);
  const [pre, post] = [telling(before), telling(after)];
  const have = Math.min(pre.length, post.length);
  const need = METHOD.min_position_days;
  return judge({
    metric: 'position',
    test: 'welch_t_weighted_daily_position',
    pre_value: searchTotals(before).position,
    post_value: searchTotals(after).position,
    floor: { met: have >= need, metric: 'days', have, need },
    p: () => welchTest(pre, post),
  });
}

function judge({ p, dispersion = null, effective_counts = null, ...measured }: Measured): ReadBackMetricTest {
  const { metric, pre_value: pre, post_value: post, floor } = measured;
  const role = roleOf(metric);
  const alpha = role === 'primary' ? METHOD.alpha_primary : METHOD.alpha_secondary;
  const effect = effectOf(metric, pre, post);
  const p_value = floor?.met ? p() : null;
  const isMeaningful =
    effect.value === null ? effect.baseline_zero && post !== 0 : Math.abs(effect.value) >= effect.threshold;
  const outcome = (): ReadBackMetricTest['outcome'] => {
    if (!floor?.met) return 'insufficient_evidence';
    if (p_value === null) return 'not_applicable';
    if (p_value > alpha) return 'not_significant';
    return isMeaningful ? 'decisive' : 'effect_too_small';
  };
  const answer = {
    ...measured,
    role,
    effect,
    p_value,
    alpha,
    dispersion,
    effective_counts,
    outcome: outcome(),
  };
  const isBetter = metric === 'position' ? post! < pre! : post! > pre!;
  return { ...answer, direction: answer.outcome !== 'decisive' ? null : isBetter ? 'improved' : 'regressed' };
}

function roleOf(metric: ReadBackMetric): ReadBackMetricTest['role'] {
  if (metric === METHOD.primary_metric) return 'primary';
  return METHOD.secondary_metrics.includes(metric) ? 'secondary' : 'informational';
}

function effectOf(
  metric: ReadBackMetric,
  pre: number | null,
  post: number | null,
): ReadBackMetricTest['effect'] {
  const change = pre === null || post === null ? null : post - pre;
  if (metric === 'position') {
    return {
      kind: 'absolute_change',
      value: change,
      threshold: METHOD.min_position_change,
      baseline_zero: false,
    };
  }
  return {
    kind: 'relative_change',
    value: change === null || pre === 0 ? null : change / pre!,
    threshold: METHOD.min_relative_change,
    baseline_zero: pre === 0,
  };
}
