import { z } from 'zod';
import {
  nullableCount,
  nullableInt,
  nullableMicros,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import { nullableBoolean } from '../building-blocks.ts';
import { appJobSchema } from './app-job.ts';
import { previewToConfirm } from './paid-preview.ts';

/** The price of a provider check. Once the check is a job, the figures are null and the job tells the outcome. */
export const dfsDryRunSchema = z.object({
  dryRun: z.boolean(),
  command: z.string(),
  job: appJobSchema.nullable(),
  estimatedMicros: nullableMicros,
  /** Requests that a stored answer serves, and those that go to the provider. */
  cacheHits: nullableCount,
  cacheMisses: nullableCount,
  dailyRemainingMicros: nullableInt,
  /** Under the site's own cap, below 0 once more than that was spent. Null without a cap. */
  monthlyRemainingMicros: nullableInt,
  /** Whether the estimate fits under the caps of a run and of the day. */
  allowed: nullableBoolean,
  /** The cap that it goes over, in words. */
  reason: nullableString,
  runId: nullableInt.exactOptional(),
  /** Results that were waiting at the provider. */
  collectedCount: nullableCount.exactOptional(),
  preview: previewToConfirm,
});
export type DfsDryRun = z.infer<typeof dfsDryRunSchema>;
