import { z } from 'zod';
import { whoseVisits } from '../../search/whose-figures.ts';
import { clientGroupSchema, microsSchema, nonNegativeIntSchema } from '../primitives.ts';
import { nullableInt, nullableNumber, nullableString } from './building-blocks.ts';
import { gscCoverageSchema } from './gsc-coverage.ts';

/** One site's line in the portfolio, with its latest 28 days. Not a stored row: its flags are booleans. */
export const portfolioRowSchema = z.object({
  site_uid: z.string(),
  slug: z.string(),
  name: z.string(),
  domain: z.string(),
  client_group: clientGroupSchema,
  has_repo: z.boolean(),
  repo_path: nullableString,
  gsc_clicks_28d: nullableNumber,
  gsc_clicks_prev_28d: nullableNumber,
  gsc_impressions_28d: nullableNumber,
  gsc_avg_position_28d: nullableNumber,
  gsc_daily_sparkline: z.array(nullableNumber),
  /** Clicks of the whole property on each of the 56 days up to `through`. */
  gsc_property_trend: z
    .object({ through: z.iso.date(), clicks: z.array(nonNegativeIntSchema.nullable()).length(56) })
    .exactOptional(),
  ga4_organic_sessions_28d: nullableNumber,
  ga4_key_events_raw_28d: nullableNumber,
  ...whoseVisits,
  verified_enquiries_28d: nullableNumber.exactOptional(),
  has_lead_receipts: z.boolean().exactOptional(),
  home_http_status: nullableInt,
  active_freeze_until: nullableString,
  has_active_freeze: z.boolean(),
  pending_actions: nonNegativeIntSchema,
  mtd_spend_micros: microsSchema,
  last_run_at: nullableString,
  gsc_coverage: gscCoverageSchema.nullable().exactOptional(),
});
export type PortfolioRow = z.infer<typeof portfolioRowSchema>;
