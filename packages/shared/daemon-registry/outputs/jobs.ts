import { z } from 'zod';
import { jobKindSchema, jobStateSchema, jsonRecordSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';

export const jobErrorSchema = z.object({ code: z.string(), message: z.string(), next: nullableString });

/** A piece of work that the service does in the background. */
export const jobViewSchema = z.object({
  id: z.string(),
  kind: jobKindSchema,
  siteUid: nullableString,
  siteSlug: nullableString,
  state: jobStateSchema,
  /** The state will not change again. */
  terminal: z.boolean(),
  actor: z.string(),
  idempotencyKey: nullableString,
  paid: z.boolean(),
  resumable: z.boolean(),
  progress: z.object({ done: nullableNumber, total: nullableNumber, label: nullableString }),
  result: jsonRecordSchema.nullable(),
  error: jobErrorSchema.nullable(),
  attempts: z.number(),
  cancelRequested: z.boolean(),
  parentJobId: nullableString,
  createdAt: z.string(),
  startedAt: nullableString,
  finishedAt: nullableString,
  heartbeatAt: nullableString,
});
export type JobView = z.infer<typeof jobViewSchema>;

/** What a method that starts a job answers, with the job's result once it has one. */
export function jobStartSchema<Result extends z.ZodType>(result: Result) {
  return z.object({
    job: jobViewSchema,
    /** The job was there already: the same work, a repeated key or a preview confirmed before. */
    deduplicated: z.boolean(),
    result: result.nullable(),
  });
}

/** What a method answers whose dry run needs no job. */
export function maybeJobSchema<Result extends z.ZodType>(result: Result) {
  return jobStartSchema(result).extend({ job: jobViewSchema.nullable() });
}
