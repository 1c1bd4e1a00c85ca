import { z } from 'zod';
import { dfsRunInputSchema } from '../inputs/runs.ts';
import { paidPreviewMethodSchema, paidPreviewSchema, paidRunModeSchema } from '../paid-preview.ts';
import { jsonRecordSchema } from '../primitives.ts';
import { jobViewSchema } from './jobs.ts';
import { spendHeadroomSchema } from './spend.ts';

/** A run of paid search checks, or its price when it was a dry run. */
export const dfsRunResultSchema = z.object({
  dryRun: z.boolean(),
  action: dfsRunInputSchema.shape.action,
  mode: paidRunModeSchema,
  runId: z.number().exactOptional(),
  estimatedMicros: z.number(),
  actualMicros: z.number(),
  cacheHits: z.number(),
  cacheMisses: z.number(),
  submittedTasks: z.number(),
  collectedTasks: z.number(),
  observationsRecorded: z.number(),
  headroom: spendHeadroomSchema,
  details: jsonRecordSchema,
  preview: paidPreviewSchema.exactOptional(),
});
export type DfsRunResult = z.infer<typeof dfsRunResultSchema>;

/** A confirmed preview always has its job, though an earlier confirmation may have started it. */
export const paidConfirmResultSchema = z.object({
  previewId: z.string(),
  method: paidPreviewMethodSchema,
  job: jobViewSchema,
  deduplicated: z.boolean(),
});
export type PaidConfirmResult = z.infer<typeof paidConfirmResultSchema>;
