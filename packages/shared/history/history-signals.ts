/*
 * Sets the shape of what a report holds beside search figures and traffic: sampled AI answers,
 * rank checks, page health and dated events. The last schema puts the others together, and the
 * types are inferred from the schemas, so a field is changed in one place. The objects are strict:
 * an unknown key fails the parse instead of being dropped, so whatever fills them must change
 * along with them.
 */
import { z } from 'zod';
import {
  nonNegativeIntSchema,
  positiveIntSchema,
  psiMetricSourceSchema,
  rankCheckKindSchema,
  visibilityEngineSchema,
  visibilitySourceSchema,
} from '../daemon-registry/primitives.ts';

/** What was collected in a period besides search figures and traffic. */

/** Counts what was sampled. Prompts, places and settings differ between days, so the counts make no trend. */
export const answerCountsSchema = z.strictObject({
  engine: visibilityEngineSchema,
  source: visibilitySourceSchema,
  latestDate: z.iso.date(),
  samples: nonNegativeIntSchema,
  mentions: nonNegativeIntSchema.nullable(),
  mentionsAssessed: nonNegativeIntSchema,
  citations: nonNegativeIntSchema.nullable(),
  citationsAssessed: nonNegativeIntSchema,
  sourceDomains: nonNegativeIntSchema,
  cached: nonNegativeIntSchema,
  unverified: nonNegativeIntSchema,
});
export type AnswerCounts = z.infer<typeof answerCountsSchema>;

/**
 * bestPosition starts at 1, so having no position takes null, not 0. The nullable counts likewise
 * keep "not known" apart from a counted zero.
 */
export const rankingCountsSchema = z.strictObject({
  kind: rankCheckKindSchema,
  latestDate: z.iso.date(),
  checks: nonNegativeIntSchema,
  ranked: nonNegativeIntSchema,
  bestPosition: positiveIntSchema.nullable(),
  aioChecked: nonNegativeIntSchema,
  aioPresent: nonNegativeIntSchema.nullable(),
  aioCited: nonNegativeIntSchema.nullable(),
  aioAssessed: nonNegativeIntSchema,
});
export type RankingCounts = z.infer<typeof rankingCountsSchema>;

/**
 * Carries its own day, since the latest readings of a period needn't come from the same day.
 */
const observationSchema = z.strictObject({ date: z.iso.date(), value: z.number() });

/** The latest readings of the period. */
export const historyHealthSchema = z.strictObject({
  /** The home page's response status. */
  homeStatus: observationSchema.nullable(),
  indexable: z.strictObject({ date: z.iso.date(), value: z.boolean() }).nullable(),
  mobileLcpMs: observationSchema.extend({ source: psiMetricSourceSchema }).nullable(),
  bingIndexed: observationSchema.nullable(),
});
export type HistoryHealth = z.infer<typeof historyHealthSchema>;

/**
 * The diagnosis accepts four of these kinds as context; an event of kind "ai" or "rank" would fail
 * its schema.
 */
export const historyEventSchema = z.strictObject({
  date: z.iso.date(),
  kind: z.enum(['ai', 'rank', 'crawl', 'release', 'page_change', 'health']),
  label: z.string(),
});
export type HistoryEvent = z.infer<typeof historyEventSchema>;

/**
 * A row of dailyAi needs a date besides its latestDate, while a row of ai that has one is refused.
 */
export const historySignalsSchema = z.strictObject({
  ai: z.array(answerCountsSchema),
  dailyAi: z.array(answerCountsSchema.extend({ date: z.iso.date() })),
  rankings: z.array(rankingCountsSchema),
  health: historyHealthSchema,
  events: z.array(historyEventSchema),
  truncated: z.boolean(),
});
export type HistorySignals = z.infer<typeof historySignalsSchema>;
