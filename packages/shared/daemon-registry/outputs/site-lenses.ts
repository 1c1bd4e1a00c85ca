/*
 * Defines the answers behind four views of one site: its timeline, its opportunities, its AI
 * visibility and its local map rankings. Each is a Zod schema with a type inferred from it, and
 * each names its site by `siteUid`. Parts that other answers share come from `flightParts`, so a
 * change there changes what passes here. The timeline and the opportunities also say which
 * collection run they rest on, while the other two carry tracked targets and rank observations in
 * their stored form.
 */
import { z } from 'zod';
import { opportunityRadarSchema } from '../../search/opportunity-radar.ts';
import { whoseVisits } from '../../search/whose-figures.ts';
import { holidayCoverageSchema, timelineHolidaySchema } from '../holidays.ts';
import { gridSizeSchema } from '../primitives.ts';
import { timelineAnnotationSchema } from '../timeline-annotations.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { flightParts } from './flight-parts.ts';
import { rankObservationRecordSchema, trackedTargetRecordSchema } from './tracked-queries.ts';

/** The collection run that a lens shows the data of. */
export const lensRunProvenanceSchema = z.object({
  runId: nullableNumber,
  runStartedAt: nullableString,
  payloadBlobSha256: nullableString,
});
export type LensRunProvenance = z.infer<typeof lensRunProvenanceSchema>;

/**
 * `whoseVisits` is spread, so its fields sit at the top level of the answer and not under a key of
 * their own; a field of the same name further down would replace one of them. Each field is
 * checked by itself, so it is up to whoever fills the answer to keep `rangeDays` in step with the
 * two dates.
 */
export const siteTimelineSchema = z.object({
  siteUid: z.string(),
  rangeDays: z.number(),
  startDate: z.string(),
  endDate: z.string(),
  gscCoverage: flightParts.gscCoverage,
  ...whoseVisits,
  timeline: flightParts.timeline,
  segments: flightParts.segments,
  contentHashes: flightParts.contentHashes,
  annotations: z.array(timelineAnnotationSchema),
  holidays: z.array(timelineHolidaySchema),
  holidayCoverage: holidayCoverageSchema,
  provenance: lensRunProvenanceSchema,
});
export type SiteTimeline = z.infer<typeof siteTimelineSchema>;

/** One of the pages that compete for a query. */
export const cannibalisationUrlSchema = z.object({
  url: z.string(),
  clicks: z.number(),
  impressions: z.number(),
  position: z.number(),
  impressionSharePct: z.number(),
});
export type CannibalisationUrl = z.infer<typeof cannibalisationUrlSchema>;

/** A query for which Google shows several pages of the site in turn. */
export const cannibalisationSchema = z.object({
  id: z.string(),
  query: z.string(),
  severity: z.enum(['high', 'medium']),
  totalImpressions: z.number(),
  nonPrimarySharePct: z.number(),
  primary: cannibalisationUrlSchema,
  competing: z.array(cannibalisationUrlSchema),
  freezeUntil: nullableString,
  frozen: z.boolean(),
  observedThrough: z.string(),
});
export type Cannibalisation = z.infer<typeof cannibalisationSchema>;

/**
 * `provenance` has to be there even when no run is known: its three fields are then null, not the
 * object itself.
 */
export const siteOpportunitiesSchema = z.object({
  siteUid: z.string(),
  windowDays: z.number(),
  startDate: z.string(),
  endDate: z.string(),
  dataThrough: nullableString,
  radar: opportunityRadarSchema,
  quickWins: flightParts.quickWins,
  quickWinBasis: flightParts.quickWinBasis,
  cannibalisation: z.array(cannibalisationSchema),
  findings: flightParts.findings,
  topActions: flightParts.topActions,
  /** When the newest free snapshot finished with data. */
  lastSnapshotAt: nullableString,
  provenance: lensRunProvenanceSchema,
});
export type SiteOpportunities = z.infer<typeof siteOpportunitiesSchema>;

/** How AI crawlers may read the site, and what AI Overviews made of it. */
export const siteAiVisibilitySchema = z.object({
  siteUid: z.string(),
  robotsObservedAt: nullableString,
  crawlers: flightParts.aiVisibility.shape.crawlers,
  aioCheckedCount: z.number(),
  aioPresentCount: nullableNumber,
  aioCitedCount: nullableNumber,
  aioCitationUnknownCount: z.number(),
  serpTargets: z.array(trackedTargetRecordSchema),
  serpObservations: z.array(rankObservationRecordSchema),
  bing: z.object({
    siteUrl: nullableString,
    indexedPages: nullableNumber,
    clicks: nullableNumber,
    impressions: nullableNumber,
    observedDate: nullableString,
  }),
});
export type SiteAiVisibility = z.infer<typeof siteAiVisibilitySchema>;

/**
 * `gridCenter` is null as a whole or complete. A stored location may have a null `center_lat`, but
 * such a place cannot be given here, since `lat` and `lng` have to be numbers. The address flag is
 * a boolean here and 0 or 1 in the stored location, so it needs converting, whereas `targets` keep
 * their stored flags.
 */
export const siteLocalMapsSchema = z.object({
  siteUid: z.string(),
  hasGbp: z.boolean(),
  hasLocalGrid: z.boolean(),
  /** The business goes to its customers and hides its own address. */
  isSabHiddenAddress: z.boolean(),
  gridCenter: z
    .object({
      locationId: z.string(),
      label: z.string(),
      lat: z.number(),
      lng: z.number(),
      radiusKm: z.number(),
      gridSize: gridSizeSchema,
      isSabHiddenAddress: z.boolean(),
    })
    .nullable(),
  targets: z.array(trackedTargetRecordSchema),
  latestByTarget: z.array(rankObservationRecordSchema),
});
export type SiteLocalMaps = z.infer<typeof siteLocalMapsSchema>;
