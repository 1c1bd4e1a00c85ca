import { z } from 'zod';
import { nonNegativeIntSchema } from '../daemon-registry/primitives.ts';
import { headlineSchema, historyDiagnosisSchema, nextStepSchema } from '../history/history-diagnosis.ts';
import { whoseSearches, whoseVisits } from '../search/whose-figures.ts';

/** The last full week of several sites against the week before. */

export const weeklyIntelligenceInput = z.strictObject({
  siteUids: z.array(z.string().min(1)).min(1).max(5).exactOptional(),
  /** Without `siteUids`: the first site of the page. */
  offset: nonNegativeIntSchema.exactOptional(),
});
export type WeeklyIntelligenceInput = z.infer<typeof weeklyIntelligenceInput>;

const daysOfWeekSchema = nonNegativeIntSchema.max(7);

export const siteWeekSchema = z.strictObject({
  startDate: z.iso.date(),
  endDate: z.iso.date(),
  /** How many days have figures, source by source. */
  searchDays: daysOfWeekSchema,
  organicDays: daysOfWeekSchema,
  aiDays: daysOfWeekSchema,
  clicks: nonNegativeIntSchema.nullable(),
  impressions: nonNegativeIntSchema.nullable(),
  sessions: nonNegativeIntSchema.nullable(),
  aiSessions: nonNegativeIntSchema.nullable(),
});
export type SiteWeek = z.infer<typeof siteWeekSchema>;

export const weeklySiteSchema = z.strictObject({
  siteUid: z.string(),
  slug: z.string(),
  filterScope: z.string(),
  searchThrough: z.iso.date().nullable(),
  ...whoseSearches,
  ...whoseVisits,
  previous: siteWeekSchema,
  current: siteWeekSchema,
  diagnosis: historyDiagnosisSchema,
  state: z.enum(['attention', 'improved', 'steady', 'waiting']),
  headline: headlineSchema,
  next: nextStepSchema,
  watches: z.strictObject({
    total: nonNegativeIntSchema,
    compared: nonNegativeIntSchema,
    gained: nonNegativeIntSchema,
    lost: nonNegativeIntSchema,
    /** They could not be read. */
    unavailable: z.literal(true).exactOptional(),
  }),
  experiments: z.strictObject({
    total: nonNegativeIntSchema,
    checked: nonNegativeIntSchema,
    ready: nonNegativeIntSchema,
    waiting: nonNegativeIntSchema,
    incomplete: nonNegativeIntSchema,
    /** The next day on which a checkpoint becomes ready. */
    nextDate: z.iso.date().nullable(),
    /** They could not be read. */
    unavailable: z.literal(true).exactOptional(),
  }),
  competitors: z.strictObject({
    checked: nonNegativeIntSchema,
    compared: nonNegativeIntSchema,
    changed: nonNegativeIntSchema,
    limited: z.boolean(),
  }),
});
export type WeeklySite = z.infer<typeof weeklySiteSchema>;

export const weeklyIntelligenceSchema = z.strictObject({
  generatedAt: z.iso.datetime(),
  /** Every site the report could cover. */
  total: nonNegativeIntSchema,
  offset: nonNegativeIntSchema,
  sites: z.array(weeklySiteSchema).max(5),
});
export type WeeklyIntelligence = z.infer<typeof weeklyIntelligenceSchema>;
