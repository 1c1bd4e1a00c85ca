import { z } from 'zod';
import { holidayCoverageSchema, timelineHolidaySchema } from '#shared/daemon-registry/holidays.ts';
import {
  nullableCount,
  nullableInt,
  nullableNumber,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import { searchSegmentsSchema } from '#shared/daemon-registry/outputs/flight-parts.ts';
import {
  gscPrimarySegmentSchema,
  intSchema,
  nonNegativeIntSchema,
} from '#shared/daemon-registry/primitives.ts';
import { timelineAnnotationSchema } from '#shared/daemon-registry/timeline-annotations.ts';
import { whoseSearches, whoseVisits } from '#shared/search/whose-figures.ts';
import { nullUnlessGiven, texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

export const timelineRangeSchema = z.enum(['28d', '90d', '16m', 'all']);
export type TimelineRange = z.infer<typeof timelineRangeSchema>;

export const dailyTimelinePointSchema = z.object({
  date: z.string(),
  gscClicks: nullableNumber,
  gscNonBrandClicks: nullableNumber,
  gscImpressions: nullableNumber,
  gscPosition: nullableNumber,
  ga4OrganicSessions: nullableNumber,
  ga4RawEvents: nullableNumber,
  provenance: provenanceSchema.exactOptional(),
});
export type DailyTimelinePoint = z.infer<typeof dailyTimelinePointSchema>;

/** A page whose HTML had changed when the crawl saw it. */
export const contentHashPinSchema = z.object({
  date: z.string(),
  observedAt: z.string(),
  pageUrl: z.string(),
  httpStatus: intSchema,
  title: nullableString,
  h1: nullableString,
  wordCount: nullableInt,
  rawHtmlSha256: z.string(),
  changedFields: texts,
});
export type ContentHashPin = z.infer<typeof contentHashPinSchema>;

export const gscSegmentBucketSchema = z.object({
  segment: z.enum([...gscPrimarySegmentSchema.options, 'unattributed']),
  label: z.string(),
  clicks: nonNegativeIntSchema,
  impressions: nonNegativeIntSchema,
  clickSharePct: nullableNumber,
  queryCount: nullableCount,
});
export type GscSegmentBucket = z.infer<typeof gscSegmentBucketSchema>;

const { classification, missingTerms } = searchSegmentsSchema.shape;

/** A site's days, and what to read them with. */
export const siteTimelineSchema = z.object({
  siteUid: z.string(),
  range: timelineRangeSchema,
  /** Search Console's days, which are Pacific ones. */
  startDate: z.string(),
  endDate: z.string(),
  /** The filter of the Search Console figures alone. */
  filterScope: z.string().exactOptional(),
  ...whoseSearches,
  ...whoseVisits,
  dailySeries: z.array(dailyTimelinePointSchema),
  contentPins: z.array(contentHashPinSchema),
  segments: z.array(gscSegmentBucketSchema),
  /** This site's notes and those on every site, up to today. */
  annotations: z.array(timelineAnnotationSchema),
  holidays: z.array(timelineHolidaySchema),
  holidayCoverage: holidayCoverageSchema,
  /** Google leaves rare queries out, so the queries never add up to the property. */
  reconciliation: z.object({
    propertyAnchorClicks: nullableNumber,
    attributedQueryClicks: nullableNumber,
    unattributedClicks: nullableNumber,
    pageAnchorImpressions: nullableNumber,
    /** The last final day collected. */
    observedThrough: nullableString,
    coverageLabel: nullUnlessGiven.text,
    /** Why no more comes in */
    stoppedReason: nullableString.exactOptional(),
  }),
  provenance: provenanceSchema.exactOptional(),
  /** Whether the site has the terms to sort its queries by, and which it lacks. */
  segmentClassification: z
    .object({ state: classification, missingTerms, note: nullableString })
    .default({ state: 'classified', missingTerms: [], note: null }),
});
export type SiteTimeline = z.infer<typeof siteTimelineSchema>;
