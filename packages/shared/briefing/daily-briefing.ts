import { z } from 'zod';
import { nonNegativeIntSchema } from '../daemon-registry/primitives.ts';
import { routeFreezeSchema } from '../search/investigation.ts';
import { whoseSearches, whoseVisits } from '../search/whose-figures.ts';
import { trafficAvailabilitySchema, trafficRowSchema } from './organic-traffic.ts';

/** The latest seven Search Console days of several sites against the seven before. */

export const briefingInput = z.strictObject({
  siteUids: z.array(z.string().min(1)).min(1).max(12).exactOptional(),
  /** Without `siteUids`: the first site of the page. */
  offset: nonNegativeIntSchema.exactOptional(),
});
export type BriefingInput = z.infer<typeof briefingInput>;

export const searchWindowSchema = z.strictObject({
  startDate: z.string(),
  endDate: z.string(),
  knownDays: nonNegativeIntSchema,
  clicks: nonNegativeIntSchema.nullable(),
  impressions: nonNegativeIntSchema.nullable(),
});
export type SearchWindow = z.infer<typeof searchWindowSchema>;

export const briefingSiteSchema = z.strictObject({
  siteUid: z.string(),
  slug: z.string(),
  name: z.string(),
  domain: z.string(),
  search: z.strictObject({
    /** "unfiltered", or "country:" and a country code. */
    scope: z.string(),
    through: z.string().nullable(),
    stale: z.boolean(),
    previous: searchWindowSchema.nullable(),
    current: searchWindowSchema.nullable(),
    ...whoseSearches,
    /** The change in clicks. */
    change: z.number().nullable(),
    next: z.string().nullable(),
  }),
  /** Organic visits over the same days. */
  traffic: z.strictObject({
    state: trafficAvailabilitySchema,
    startDate: z.string(),
    endDate: z.string(),
    knownDays: nonNegativeIntSchema,
    sessions: nonNegativeIntSchema.nullable(),
    ...whoseVisits,
    leadingSource: trafficRowSchema.nullable(),
    leadingPage: trafficRowSchema.nullable(),
  }),
  freeze: routeFreezeSchema,
});
export type BriefingSite = z.infer<typeof briefingSiteSchema>;

export const dailyBriefingSchema = z.strictObject({
  generatedAt: z.string(),
  /** Every site the briefing covers. */
  total: nonNegativeIntSchema,
  offset: nonNegativeIntSchema,
  sites: z.array(briefingSiteSchema),
});
export type DailyBriefing = z.infer<typeof dailyBriefingSchema>;
