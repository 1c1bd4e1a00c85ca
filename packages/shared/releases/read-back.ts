import { z } from 'zod';

/** The read-back of a release: its search figures before and after, compared metric by metric. */

export const readBackMetricSchema = z.enum(['clicks', 'impressions', 'ctr', 'position']);
export type ReadBackMetric = z.infer<typeof readBackMetricSchema>;

/** Why a read-back has no decisive answer yet. */
export const readBackBlockerSchema = z.object({
  reason: z.enum([
    'awaiting_final_post_days',
    'insufficient_post_days',
    'insufficient_baseline_days',
    'insufficient_impressions',
    'insufficient_clicks',
    'not_significant',
    'effect_too_small',
    'mixed_signals',
  ]),
  metric: readBackMetricSchema.nullable(),
  /**
   * What `have` and `need` count. An effect is a fraction, or places for the position. Beside "not_significant" it is a change
   * that is there, though it may well have come without the release.
   */
  unit: z.enum(['days', 'impressions', 'clicks', 'p_value', 'effect']).nullable(),
  have: z.number().nullable(),
  need: z.number().nullable(),
  needed_window_days: z.number().nullable(),
  estimated_additional_days: z.number().nullable(),
  resolvable_by_waiting: z.boolean(),
  ready_date: z.string().nullable(),
});
export type ReadBackBlocker = z.infer<typeof readBackBlockerSchema>;

export const readBackMetricTestSchema = z.object({
  metric: readBackMetricSchema,
  role: z.enum(['primary', 'secondary', 'informational']),
  test: z.enum(['exact_conditional_poisson_rate', 'fisher_exact', 'welch_t_weighted_daily_position']),
  pre_value: z.number().nullable(),
  post_value: z.number().nullable(),
  effect: z.object({
    kind: z.enum(['relative_change', 'absolute_change']),
    /** A fraction, or places for the position, where a negative value is an improvement. */
    value: z.number().nullable(),
    /** The smallest change that counts as meaningful. */
    threshold: z.number(),
    baseline_zero: z.boolean(),
  }),
  p_value: z.number().nullable(),
  alpha: z.number(),
  dispersion: z.number().nullable(),
  effective_counts: z.object({ pre: z.number(), post: z.number() }).nullable(),
  /** The least data the test asks for. */
  floor: z
    .object({
      met: z.boolean(),
      metric: z.enum(['impressions', 'clicks', 'days']),
      have: z.number(),
      need: z.number(),
    })
    .nullable(),
  outcome: z.enum([
    'decisive',
    'not_significant',
    'effect_too_small',
    'insufficient_evidence',
    'not_applicable',
  ]),
  direction: z.enum(['improved', 'regressed']).nullable(),
});
export type ReadBackMetricTest = z.infer<typeof readBackMetricTestSchema>;

/** The constants a read-back applied, so that its answer can be explained. */
export const readBackMethodSchema = z.object({
  summary: z.string(),
  alpha_primary: z.number(),
  alpha_secondary: z.number(),
  min_relative_change: z.number(),
  min_position_change: z.number(),
  min_impressions: z.number(),
  min_clicks: z.number(),
  min_position_impressions: z.number(),
  min_position_days: z.number(),
  min_window_days: z.number(),
  target_window_days: z.number(),
  max_window_days: z.number(),
  primary_metric: readBackMetricSchema,
  secondary_metrics: z.array(readBackMetricSchema),
});
export type ReadBackMethod = z.infer<typeof readBackMethodSchema>;
