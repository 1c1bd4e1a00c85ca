import { z } from 'zod';
import {
  nonNegativeIntSchema,
  positiveIntSchema,
  rankCheckKindSchema,
} from '../daemon-registry/primitives.ts';
import { pageObservationSchema } from '../history/page-changes.ts';

/** The saved checks of competitors' pages, with where those pages ranked. */

export const competitorPageStateSchema = z.enum([
  'changed',
  'review',
  'unchanged',
  'baseline',
  'unavailable',
]);
export const competitorPageFieldSchema = z.enum(['title', 'heading', 'canonical', 'wordCount']);

export const competitorSnapshotSchema = pageObservationSchema
  .omit({ textHash: true })
  .extend({ observedAt: z.string() });
export type CompetitorSnapshot = z.infer<typeof competitorSnapshotSchema>;

const rankingPointSchema = z.strictObject({
  observedAt: z.string(),
  position: positiveIntSchema.nullable(),
});

/** Pages and ranks are checked apart, mostly on different days. */
export const competitorRankingSchema = z.strictObject({
  query: z.string(),
  kind: rankCheckKindSchema,
  location: z.string(),
  /** The result named only the domain and was matched to its home page: no confirmed position. */
  homepageFallback: z.boolean(),
  before: rankingPointSchema.nullable(),
  after: rankingPointSchema,
});
export type CompetitorRanking = z.infer<typeof competitorRankingSchema>;

export const competitorPageSchema = z.strictObject({
  url: z.string(),
  domain: z.string(),
  path: z.string(),
  variant: z.string().nullable(),
  state: competitorPageStateSchema,
  fields: z.array(competitorPageFieldSchema),
  /** The canonical address changed in its query only, which is not shown. */
  canonicalQueryChanged: z.literal(true).exactOptional(),
  htmlChanged: z.boolean().nullable(),
  before: competitorSnapshotSchema.nullable(),
  after: competitorSnapshotSchema.nullable(),
  failedChecks: nonNegativeIntSchema,
  lastCheckedAt: z.string(),
  lastStatus: z.number(),
  rankings: z.array(competitorRankingSchema),
  omittedRankings: nonNegativeIntSchema,
});
export type CompetitorPage = z.infer<typeof competitorPageSchema>;

export const competitorHistorySchema = z.strictObject({
  siteUid: z.string(),
  timeZone: z.string(),
  total: nonNegativeIntSchema,
  /** Only the most recent search results were matched. */
  rankWindowLimited: z.boolean(),
  pages: z.array(competitorPageSchema),
});
export type CompetitorHistory = z.infer<typeof competitorHistorySchema>;
