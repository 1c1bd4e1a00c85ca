import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { intSchema, microsSchema } from '#shared/daemon-registry/primitives.ts';
import { optionalNonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';
import { appJobSchema } from '../records/app-job.ts';

export const jobListItemSchema = appJobSchema.extend({
  siteSlug: nullableString,
  /** "owner", "scheduler", "agent:" and a token's id, or an agent's own name. */
  actor: z.string(),
  /** Cancelling was asked for, and the job still runs. */
  cancelRequested: z.boolean(),
  attempts: intSchema,
  /** The last sign of life of a running job. */
  heartbeatAt: nullableString,
  /** What a paid job cost, once it has ended and said so. */
  spendMicros: microsSchema.nullable(),
});
export type JobListItem = z.infer<typeof jobListItemSchema>;

const jobId = z.string().min(1).max(80);

export const jobsCalls = {
  'jobs.list': call(
    'Lists the background jobs that wait or run, and the latest that have ended.',
    z.strictObject({ siteUid: optionalNonEmptyText, recentLimit: z.int().min(1).max(200).default(50) }),
    z.object({ active: z.array(jobListItemSchema), recent: z.array(jobListItemSchema) }),
  ),
  'jobs.get': call('Tells how one job stands.', z.strictObject({ jobId }), appJobSchema),
  'jobs.wait': call(
    'Waits a while for a job to end, then tells how it stands.',
    z.strictObject({ jobId, timeoutMs: z.int().min(0).max(30_000).default(25_000) }),
    z.object({ job: appJobSchema, timedOut: z.boolean() }),
  ),
  'jobs.cancel': call(
    'Withdraws a waiting job, or asks a running one to stop where it safely can.',
    z.strictObject({ jobId }),
    z.object({ job: appJobSchema, cancelled: z.boolean(), message: z.string() }),
  ),
};
