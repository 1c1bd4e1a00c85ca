import { z } from 'zod';
import { nonNegativeIntSchema } from '../primitives.ts';

/** What was cleared away, or would be when it was a dry run. */
export const compactionResultSchema = z.strictObject({
  compactedAt: z.string(),
  /** Older copies of the workspace. */
  prunedGenerations: z.array(z.string()),
  reclaimedBlobCount: nonNegativeIntSchema,
  reclaimedBlobBytes: nonNegativeIntSchema,
  walCheckpointedDbs: z.array(z.string()),
  tombstonesRecorded: nonNegativeIntSchema,
  dryRun: z.boolean().exactOptional(),
  removedBlobSha256s: z.array(z.string()).exactOptional(),
  /** Evidence younger than this stays, even if nothing refers to it yet. */
  blobGracePeriodMs: nonNegativeIntSchema.exactOptional(),
});
export type CompactionResult = z.infer<typeof compactionResultSchema>;
