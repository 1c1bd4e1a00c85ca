import { z } from 'zod';
import { nonNegativeIntSchema } from '../daemon-registry/primitives.ts';
import { searchRankingsSchema } from '../search/search-changes.ts';
import { whoseSearches, whoseVisits } from '../search/whose-figures.ts';
import { historySignalsSchema } from './history-signals.ts';

/** A site's saved evidence over two periods of one length, day by day. */

/** In days. */
export const historyLengthSchema = z.literal([1, 7, 14, 28, 90]);
export type HistoryLength = z.infer<typeof historyLengthSchema>;

export const siteHistoryInput = z.strictObject({
  siteUid: z.string().min(1),
  days: historyLengthSchema.exactOptional(),
  /** The last day of the current period. */
  endDate: z.iso.date().exactOptional(),
  /** The last day of the earlier one, when the two do not adjoin. */
  compareEndDate: z.iso.date().exactOptional(),
});
export type SiteHistoryInput = z.infer<typeof siteHistoryInput>;

/** Null is no reading, never zero. Sessions are those from organic search; AI assistants' are counted apart. */
const readings = {
  clicks: nonNegativeIntSchema.nullable(),
  impressions: nonNegativeIntSchema.nullable(),
  ctrPercent: z.number().nullable(),
  position: z.number().nullable(),
  sessions: nonNegativeIntSchema.nullable(),
  engagedSessions: nonNegativeIntSchema.nullable(),
  aiSessions: nonNegativeIntSchema.nullable(),
};

export const historyDaySchema = z.strictObject({ date: z.iso.date(), ...readings });
export type HistoryDay = z.infer<typeof historyDaySchema>;

export const historyPeriodSchema = z.strictObject({
  startDate: z.iso.date(),
  endDate: z.iso.date(),
  /** How many days have readings, source by source. */
  searchDays: nonNegativeIntSchema,
  organicDays: nonNegativeIntSchema,
  engagedDays: nonNegativeIntSchema,
  aiDays: nonNegativeIntSchema,
  ...readings,
  daily: z.array(historyDaySchema).max(90),
  signals: historySignalsSchema,
});
export type HistoryPeriod = z.infer<typeof historyPeriodSchema>;

export const siteHistorySchema = z.strictObject({
  siteUid: z.string(),
  days: historyLengthSchema,
  /** In the site's time zone. */
  today: z.iso.date(),
  timeZone: z.string(),
  property: z.string().nullable(),
  /** "unfiltered", or "country:" and a lower-case country code. */
  filterScope: z.string(),
  ga4Property: z.string().nullable(),
  ...whoseSearches,
  ...whoseVisits,
  searchFrom: z.iso.date().nullable(),
  searchThrough: z.iso.date().nullable(),
  organicThrough: z.iso.date().nullable(),
  previous: historyPeriodSchema,
  current: historyPeriodSchema,
  pages: searchRankingsSchema,
  queries: searchRankingsSchema,
  caveats: z.array(z.string()),
});
export type SiteHistory = z.infer<typeof siteHistorySchema>;

/** The two periods alone, without the pages and queries behind their totals. */
export type HistoryComparison = Omit<SiteHistory, 'pages' | 'queries' | 'caveats'>;
