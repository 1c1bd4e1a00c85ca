import { z } from 'zod';
import {
  comparisonCoverageSchema,
  searchMetricsSchema,
  searchMovementSchema,
  siteSearchChangesSchema,
} from './search-changes.ts';

/** What lies behind a decline of clicks: which pages and queries lost them, and to what. */

export const investigationInput = z
  .strictObject({
    siteUid: z.string().min(1),
    days: z.literal([7, 14, 28, 90]).exactOptional(),
    /** The pages to follow, in place of those that lost most. */
    exactPaths: z.array(z.string().startsWith('/').max(2048)).min(1).max(5).exactOptional(),
  })
  .refine(({ days = 28, exactPaths }) => exactPaths === undefined || days === 28, {
    error: 'Exact weekly follow-up paths require a 28-day comparison.',
  });
export type InvestigationInput = z.infer<typeof investigationInput>;

export const routeFreezeSchema = z.strictObject({
  active: z.boolean(),
  /** Null while it has no end. */
  until: z.string().nullable(),
});
export type RouteFreeze = z.infer<typeof routeFreezeSchema>;

/** Splits a decline into fewer impressions and a lower click-through rate. */
export const searchAutopsySchema = z.strictObject({
  state: z.enum(['incomplete', 'stale', 'no_decline', 'decline']),
  factors: z
    .array(
      z.strictObject({
        metric: z.enum(['impressions', 'ctrPercent']),
        previous: z.number(),
        current: z.number(),
        estimatedClickChange: z.number(),
      }),
    )
    .max(2),
  positionChange: z.number().nullable(),
  next: z.string(),
});
export type SearchAutopsy = z.infer<typeof searchAutopsySchema>;

export const pairedQuerySchema = searchMovementSchema.extend({
  /** Other pages of the site shown for the same query. */
  competing: z.array(searchMetricsSchema.extend({ url: z.string() })),
});
export type PairedQuery = z.infer<typeof pairedQuerySchema>;

export const investigationPageSchema = searchMovementSchema.extend({
  queries: z.array(pairedQuerySchema),
  freeze: routeFreezeSchema,
  next: z.string(),
  autopsy: searchAutopsySchema,
});
export type InvestigationPage = z.infer<typeof investigationPageSchema>;

export const investigationReleaseSchema = z.strictObject({
  id: z.string(),
  title: z.string(),
  date: z.string(),
  frozen: z.boolean(),
  until: z.string().nullable(),
  /** It names no particular pages. */
  wholeSite: z.boolean(),
  pages: z.array(z.string()),
});
export type InvestigationRelease = z.infer<typeof investigationReleaseSchema>;

export const investigationSchema = siteSearchChangesSchema.omit({ impressionsChange: true }).extend({
  pages: z.array(investigationPageSchema),
  queries: z.array(searchMovementSchema),
  next: z.string(),
  stale: z.boolean(),
  /** Both periods, day by day. */
  daily: z.array(z.strictObject({ date: z.string(), clicks: z.number().nullable() })),
  pageCoverage: comparisonCoverageSchema,
  queryCoverage: comparisonCoverageSchema,
  /** The coverage of the queries listed under one page. */
  pairCoverage: comparisonCoverageSchema,
  autopsy: searchAutopsySchema.extend({
    /** The first days of each period, up to the latest release: did the decline begin before it? */
    beforeLatestRelease: z
      .strictObject({
        releaseDate: z.string(),
        days: z.number(),
        previousClicks: z.number(),
        currentClicks: z.number(),
      })
      .nullable(),
  }),
  releases: z.array(investigationReleaseSchema),
  freeze: routeFreezeSchema,
});
export type Investigation = z.infer<typeof investigationSchema>;
