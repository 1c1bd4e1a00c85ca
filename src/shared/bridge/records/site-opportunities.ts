import { z } from 'zod';
import {
  nullableInt,
  nullableNumber,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  clickEstimateRangeSchema,
  quickWinBasisSchema,
} from '#shared/daemon-registry/outputs/flight-parts.ts';
import { intSchema, positiveIntSchema } from '#shared/daemon-registry/primitives.ts';
import { opportunityRadarSchema } from '#shared/search/opportunity-radar.ts';
import { nullUnlessGiven, texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

/** What a site could gain in search without paying for a check. A frozen page is listed too. */

export const nextActionSchema = z.object({
  id: z.string(),
  rank: positiveIntSchema,
  kind: z.string(),
  title: z.string(),
  targetUrl: nullableString,
  estimatedMonthlyClicks: clickEstimateRangeSchema.nullable(),
  /** True also for a freeze that has no end date. */
  frozen: z.boolean().exactOptional(),
  frozenUntil: nullableString,
  rationale: z.string(),
  provenance: provenanceSchema.exactOptional(),
});
export type NextAction = z.infer<typeof nextActionSchema>;

/** A query that a page nearly ranks well for. */
export const quickWinSchema = z.object({
  id: z.string(),
  query: z.string(),
  pageUrl: z.string(),
  segment: z.string(),
  segmentWeight: z.number(),
  impressions: intSchema,
  clicks: intSchema,
  ctrPct: nullableNumber,
  position: nullableNumber,
  /** A month, once the page ranks within its target positions. */
  estimatedAdditionalClicks: clickEstimateRangeSchema.nullable(),
  targetPositionBest: nullableInt,
  targetPositionWorst: nullableInt,
  searchVolume: nullableInt,
  searchVolumeReason: nullableString.exactOptional(),
  /** True also for a freeze that has no end date. */
  frozen: z.boolean().exactOptional(),
  frozenUntil: nullableString,
  boosts: texts,
  provenance: provenanceSchema.exactOptional(),
});
export type QuickWin = z.infer<typeof quickWinSchema>;

/** A query for which Google shows several pages of the site in turn. */
export const cannibalisationPairSchema = z.object({
  id: z.string(),
  query: z.string(),
  primaryUrl: z.string(),
  /** The first of `competingUrls`, which has the most impressions. */
  competingUrl: z.string(),
  competingUrls: texts.default([]),
  primaryImpressions: nullableInt,
  /** The impressions of all competing pages together. */
  competingImpressions: nullableInt,
  splitSharePct: nullableNumber,
  avgPosition: nullableNumber,
  recommendation: z.string(),
  frozen: z.boolean().exactOptional(),
  frozenUntil: nullableString,
  observedThrough: nullUnlessGiven.text,
  provenance: provenanceSchema.exactOptional(),
});
export type CannibalisationPair = z.infer<typeof cannibalisationPairSchema>;

export const healthFindingSchema = z.object({
  id: z.string(),
  severity: z.enum(['fail', 'warn', 'info']),
  category: z.string(),
  title: z.string(),
  url: nullableString,
  detail: z.string(),
  observedAt: nullableString,
  provenance: provenanceSchema.exactOptional(),
});
export type HealthFinding = z.infer<typeof healthFindingSchema>;

export const siteOpportunitiesSchema = z.object({
  siteUid: z.string(),
  radar: opportunityRadarSchema.exactOptional(),
  quickWins: z.array(quickWinSchema),
  quickWinBasis: quickWinBasisSchema.nullable(),
  cannibalisation: z.array(cannibalisationPairSchema),
  findings: z.array(healthFindingSchema),
  topActions: z.array(nextActionSchema).default([]),
  /** The last final Search Console day that all of this rests on. */
  observedThrough: nullUnlessGiven.text,
  /** When the newest free snapshot finished. */
  lastSnapshotAt: nullUnlessGiven.text,
});
export type SiteOpportunities = z.infer<typeof siteOpportunitiesSchema>;
