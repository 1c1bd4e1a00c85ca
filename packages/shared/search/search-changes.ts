import { z } from 'zod';
import { whoseSearches } from './whose-figures.ts';

/** Search Console's figures of two equal periods, side by side. Changes are the latest figure less the earlier one. */

export const searchMetricsSchema = z.strictObject({
  clicks: z.number(),
  impressions: z.number(),
  position: z.number().nullable(),
});
export type SearchMetrics = z.infer<typeof searchMetricsSchema>;

export const searchMovementSchema = z.strictObject({
  /** A page's address, or a query. */
  key: z.string(),
  clicksChange: z.number(),
  previous: searchMetricsSchema,
  current: searchMetricsSchema,
});
export type SearchMovement = z.infer<typeof searchMovementSchema>;
/** The figures of two periods. */
export type Compared = Pick<SearchMovement, 'previous' | 'current'>;

export const comparisonCoverageSchema = z.strictObject({
  /** "unfiltered", or "country:" and a lower-case country code. */
  filterScope: z.string(),
  previousDays: z.number(),
  currentDays: z.number(),
  /** Days whose rows a row limit cut short. */
  truncatedDays: z.number(),
});
export type ComparisonCoverage = z.infer<typeof comparisonCoverageSchema>;

export const searchRankingsSchema = comparisonCoverageSchema.extend({
  gains: z.array(searchMovementSchema),
  losses: z.array(searchMovementSchema),
});
export type SearchRankings = z.infer<typeof searchRankingsSchema>;

export const searchPeriodSchema = z.strictObject({
  startDate: z.string(),
  endDate: z.string(),
  knownDays: z.number(),
  clicks: z.number().nullable(),
  impressions: z.number().nullable(),
  position: z.number().nullable(),
});
export type SearchPeriod = z.infer<typeof searchPeriodSchema>;

export const siteSearchChangesSchema = z.strictObject({
  siteUid: z.string(),
  days: z.number(),
  property: z.string().nullable(),
  filterScope: z.string(),
  /** The last final day held. */
  dataThrough: z.string().nullable(),
  previous: searchPeriodSchema.nullable(),
  current: searchPeriodSchema.nullable(),
  ...whoseSearches,
  clicksChange: z.number().nullable(),
  impressionsChange: z.number().nullable(),
  pages: searchRankingsSchema,
  queries: searchRankingsSchema,
  caveats: z.array(z.string()),
  next: z.string().nullable(),
});
export type SiteSearchChanges = z.infer<typeof siteSearchChangesSchema>;
