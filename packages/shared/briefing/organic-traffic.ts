import { z } from 'zod';
import { nonNegativeIntSchema, positiveIntSchema } from '../daemon-registry/primitives.ts';
import { whoseVisits } from '../search/whose-figures.ts';

/** A site's organic visits as Google Analytics counts them, by source and by landing page. */

export const organicTrafficInput = z.strictObject({
  siteUid: z.string().min(1),
  days: positiveIntSchema
    .max(540, { error: 'Visits are told over at most 540 days. Choose a shorter range.' })
    .exactOptional(),
  /** Rows in each ranking. */
  limit: positiveIntSchema.max(20).exactOptional(),
  endDate: z.iso.date().exactOptional(),
});
export type OrganicTrafficInput = z.infer<typeof organicTrafficInput>;

export const trafficAvailabilitySchema = z.enum(['not_linked', 'unavailable', 'partial', 'complete']);

export const trafficRowSchema = z.strictObject({
  /** A source, or a landing page. */
  key: z.string(),
  sessions: nonNegativeIntSchema,
  engagedSessions: nonNegativeIntSchema,
});
export type TrafficRow = z.infer<typeof trafficRowSchema>;

export const trafficRankingSchema = z.strictObject({
  /** Days whose rows add up to the day's organic sessions. Only these are counted in the rows. */
  knownDays: nonNegativeIntSchema,
  truncatedDays: nonNegativeIntSchema,
  /** Known days whose rows were collected at another time than the day's total. */
  olderDays: nonNegativeIntSchema,
  rows: z.array(trafficRowSchema),
});
export type TrafficRanking = z.infer<typeof trafficRankingSchema>;

export const organicTrafficSchema = z.strictObject({
  siteUid: z.string(),
  property: z.string().nullable(),
  days: nonNegativeIntSchema,
  startDate: z.string(),
  endDate: z.string(),
  dataThrough: z.string().nullable(),
  state: trafficAvailabilitySchema,
  knownDays: nonNegativeIntSchema,
  /** Null when no day is known. */
  organicSessions: nonNegativeIntSchema.nullable(),
  ...whoseVisits,
  sources: trafficRankingSchema,
  landingPages: trafficRankingSchema,
  caveats: z.array(z.string()),
});
export type OrganicTraffic = z.infer<typeof organicTrafficSchema>;
