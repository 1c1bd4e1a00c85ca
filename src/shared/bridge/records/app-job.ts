import { z } from 'zod';
import { nullableNumber, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { jobErrorSchema } from '#shared/daemon-registry/outputs/jobs.ts';
import { jobStateSchema, jsonRecordSchema } from '#shared/daemon-registry/primitives.ts';

/** A background job as the window sees it. A call that starts one answers at once; `jobs.wait` follows it. */
export const appJobSchema = z.object({
  id: z.string(),
  /** Any text, so that a newer service's jobs can be shown. */
  kind: z.string(),
  /** Null for a job not tied to one site. */
  siteUid: nullableString,
  state: jobStateSchema,
  terminal: z.boolean(),
  /** It spends money with a data provider. */
  paid: z.boolean(),
  progress: z.object({ done: nullableNumber, total: nullableNumber, label: nullableString }),
  /** A summary of the outcome, null until the job has finished. */
  result: jsonRecordSchema.nullable(),
  error: jobErrorSchema.nullable(),
  createdAt: z.string(),
  startedAt: nullableString,
  finishedAt: nullableString,
});
export type AppJob = z.infer<typeof appJobSchema>;

/** What a call answers that only starts a job. */
export const startedJob = z.object({ job: appJobSchema });
