import { z } from 'zod';
import { releaseVerdictCardSchema } from '../../releases/release-verdict-card.ts';
import { gscPrimarySegmentSchema, intSchema, psiMetricSourceSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { collectionRunSummarySchema } from './collection-runs.ts';
import { localProofRowSchema, verifiedFactRowSchema } from './facts.ts';
import { gscCoverageSchema } from './gsc-coverage.ts';
import { triageSeveritySchema } from './inbox.ts';
import { siteReleaseRecordSchema } from './releases.ts';
import { siteRecordSchema } from './sites.ts';
import { rankObservationRecordSchema, trackedTargetRecordSchema } from './tracked-queries.ts';

/** Clicks a month that a better position is worth. */
export const clickEstimateRangeSchema = z.object({
  low: z.number(),
  high: z.number(),
  /** Whose click-through rates the estimate rests on. */
  basis: z.enum(['site_observed_ctr', 'default_conservative_curve', 'mixed']),
});

export const timelineDaySchema = z.object({
  date: z.string(),
  gscClicks: nullableNumber,
  gscImpressions: nullableNumber,
  gscPosition: nullableNumber,
  gscNonBrandClicks: nullableNumber,
  gscNonBrandImpressions: nullableNumber,
  ga4OrganicSessions: nullableNumber,
  ga4KeyEventsRaw: nullableNumber,
  verifiedLeads: nullableNumber,
});
export type TimelineDay = z.infer<typeof timelineDaySchema>;

/** What a page looked like at one crawl. */
export const contentHashSchema = z.object({
  observed_at: z.string(),
  page_url: z.string(),
  http_status: z.number(),
  raw_html_sha256: z.string(),
  hydrated_text_sha256: nullableString,
  title: nullableString,
  h1: nullableString,
  canonical_url: nullableString,
  word_count: nullableNumber,
  /** Since the crawl before. */
  changed: z.boolean(),
});
export type ContentHash = z.infer<typeof contentHashSchema>;

/**
 * A site's search figures sorted by kind of query. Google leaves rare queries out, so the queries never add up to the
 * totals of the property or its pages; the rest is unattributed.
 */
export const searchSegmentsSchema = z.object({
  rangeDays: z.number(),
  propertyAnchorClicks: nullableNumber,
  propertyAnchorImpressions: nullableNumber,
  pageAnchorClicks: nullableNumber,
  pageAnchorImpressions: nullableNumber,
  attributedClicks: nullableNumber,
  attributedImpressions: nullableNumber,
  unattributedClicks: nullableNumber,
  unattributedImpressions: nullableNumber,
  unattributedSharePct: nullableNumber,
  classification: z.enum(['classified', 'partial', 'not_classified']),
  /** The settings that the site lacks for a full classification. */
  missingTerms: z.array(z.enum(['brand', 'service_areas'])),
  classificationNote: nullableString,
  buckets: z.array(
    z.object({
      segment: gscPrimarySegmentSchema,
      clicks: z.number(),
      impressions: z.number(),
      queryCount: z.number(),
      shareClicksPct: nullableNumber,
      shareImpressionsPct: nullableNumber,
      avgPosition: nullableNumber,
    }),
  ),
});
export type SearchSegments = z.infer<typeof searchSegmentsSchema>;

/** A query that a page nearly ranks well for. */
export const quickWinSchema = z.object({
  query: z.string(),
  page: z.string(),
  clicks: z.number(),
  impressions: z.number(),
  position: z.number(),
  /** A fraction. */
  ctr: z.number(),
  segment: gscPrimarySegmentSchema,
  segmentWeight: z.number(),
  estimatedAdditionalClicks: clickEstimateRangeSchema.extend({
    targetPositionBest: z.number(),
    targetPositionWorst: z.number(),
  }),
  weightedScore: z.number(),
  /** A release holds the page, so nothing on it should change. */
  frozen: z.boolean(),
  freezeUntil: nullableString,
  searchVolume: nullableNumber,
  reason: z.string(),
});
export type QuickWin = z.infer<typeof quickWinSchema>;

/** Whether the window's figures can be read as they are, were scaled to its length, or are too few to use. */
export const quickWinBasisSchema = z.object({
  status: z.enum(['native', 'normalised', 'rejected']),
  windowDays: intSchema,
  basisDays: intSchema,
  reason: nullableString,
});
export type QuickWinBasis = z.infer<typeof quickWinBasisSchema>;

export const lensFindingSchema = z.object({
  id: z.string(),
  kind: z.enum([
    'cannibalisation',
    'cannibalisation_inspect',
    'link_starvation',
    'health',
    'psi',
    'ai_crawler',
    'gsc_coverage',
  ]),
  severity: triageSeveritySchema,
  title: z.string(),
  detail: z.string(),
  affectedUrl: nullableString,
  metricValue: nullableNumber,
  observedAt: nullableString,
});
export type LensFinding = z.infer<typeof lensFindingSchema>;

export const topActionSchema = z.object({
  rank: z.number(),
  kind: z.string(),
  title: z.string(),
  rationale: z.string(),
  targetUrl: nullableString,
  estimatedMonthlyClicks: clickEstimateRangeSchema.nullable(),
  frozen: z.boolean(),
  freezeUntil: nullableString,
});
export type TopAction = z.infer<typeof topActionSchema>;

/** What a site's robots rules say to one AI crawler. */
export const aiCrawlerSchema = z.object({
  bot: z.string(),
  allowed: z.boolean().nullable(),
  rule: nullableString,
});

/**
 * The fields of a site's flight record: everything known about a site in one window of time. Each lens answers with
 * the fields it shows, so that all of them agree.
 */
export const flightParts = {
  site: siteRecordSchema,
  rangeDays: z.number(),
  timeline: z.array(timelineDaySchema),
  releases: z.array(siteReleaseRecordSchema),
  verdictCards: z.array(releaseVerdictCardSchema),
  activeFreezeUntil: nullableString,
  contentHashes: z.array(contentHashSchema),
  segments: searchSegmentsSchema,
  gscCoverage: gscCoverageSchema,
  quickWins: z.array(quickWinSchema),
  quickWinBasis: quickWinBasisSchema.nullable(),
  findings: z.array(lensFindingSchema),
  topActions: z.array(topActionSchema),
  aiVisibility: z.object({
    robotsObservedAt: nullableString,
    crawlers: z.array(aiCrawlerSchema),
    aioCheckedCount: z.number(),
    aioPresentCount: nullableNumber,
    aioCitedCount: nullableNumber,
    aioCitationUnknownCount: z.number(),
    targets: z.array(trackedTargetRecordSchema),
    latestRanks: z.array(rankObservationRecordSchema),
  }),
  facts: z.array(verifiedFactRowSchema),
  localProof: z.array(localProofRowSchema),
  recentRuns: z.array(collectionRunSummarySchema),
  siteSpend: z.object({
    monthUtc: z.string(),
    spentMicros: z.number(),
    /** Null for a site without a cap of its own, which has nothing to count down. */
    monthlyCapMicros: nullableNumber,
    remainingMicros: nullableNumber,
  }),
  latestHealth: z.object({
    observedAt: nullableString,
    httpStatus: nullableNumber,
    title: nullableString,
    h1: nullableString,
    canonicalUrl: nullableString,
    sitemapUrlCount: nullableNumber,
    psiMobileLcpMs: nullableNumber,
    psiMobileLcpSource: psiMetricSourceSchema.nullable(),
    psiMobileCls: nullableNumber,
    psiMobileClsSource: psiMetricSourceSchema.nullable(),
    psiMobileInpMs: nullableNumber,
    psiMobileInpSource: psiMetricSourceSchema.nullable(),
    psiDesktopLcpMs: nullableNumber,
    psiDesktopLcpSource: psiMetricSourceSchema.nullable(),
  }),
};
