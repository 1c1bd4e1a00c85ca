import { z } from 'zod';
import { runStatusSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { jobStartSchema } from './jobs.ts';

/** A collection run as it is stored. */
export const collectionRunSummarySchema = z.object({
  id: z.number(),
  site_uid: z.string(),
  run_kind: z.enum(['daily_free', 'gsc_backfill', 'full_audit', 'dfs_paid', 'prospect', 'canary', 'import']),
  started_at: z.string(),
  finished_at: nullableString,
  /** Both "ok" and "partial" finished with data. */
  status: runStatusSchema,
  cost_micros: z.number(),
  summary_json: z.string(),
  /** Names the evidence of what the run collected. */
  payload_blob_sha256: nullableString,
});
export type CollectionRunSummary = z.infer<typeof collectionRunSummarySchema>;

export const snapshotSiteOutcomeSchema = z.object({
  siteUid: z.string(),
  slug: z.string(),
  status: z.enum(['pending', 'ok', 'partial', 'failed']),
  runId: nullableNumber,
  httpStatus: nullableNumber,
  errors: z.array(z.string()),
});
export type SnapshotSiteOutcome = z.infer<typeof snapshotSiteOutcomeSchema>;

export const snapshotJobResultSchema = z.object({
  siteCount: z.number(),
  outcome: z.enum(['ok', 'partial', 'failed']),
  sites: z.array(snapshotSiteOutcomeSchema),
});
export type SnapshotJobResult = z.infer<typeof snapshotJobResultSchema>;

export const snapshotStartSchema = jobStartSchema(snapshotJobResultSchema).extend({
  queuedSites: z.number(),
  sites: z.array(z.object({ siteUid: z.string(), slug: z.string() })),
});

export const gscBackfillResultSchema = z.object({
  runId: z.number(),
  property: z.string(),
  startDate: z.string(),
  endDate: z.string(),
  totalDays: z.number(),
  collectedDays: z.number(),
  /** Days that were complete already. */
  skippedDays: z.number(),
  failedCount: z.number(),
  zeroRowDays: z.number(),
  truncatedDays: z.number(),
  outcome: z.enum(['ok', 'partial']),
});
export type GscBackfillResult = z.infer<typeof gscBackfillResultSchema>;

/** One pass over everything that had come due. */
export const dueRunResultSchema = z.strictObject({
  startedAt: z.string(),
  finishedAt: z.string(),
  /** Paid checks whose results were waiting at the provider. */
  collectedPendingTasks: z.number(),
  sitesSnapshotted: z.array(z.string()),
  expiredWorkOrderLeases: z.number().exactOptional(),
  urlInspectionsProcessed: z.number().exactOptional(),
  competitorDiffsChecked: z.number().exactOptional(),
  competitorDiffsChanged: z.number().exactOptional(),
  leadReceiptsSynced: z.number().exactOptional(),
  errors: z.array(z.strictObject({ siteUid: nullableString, message: z.string() })),
});
export type DueRunResult = z.infer<typeof dueRunResultSchema>;
