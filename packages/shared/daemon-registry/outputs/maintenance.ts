import { z } from 'zod';

/** What was cleared away, or would be when it was a dry run. */
export const compactionResultSchema = z.strictObject({
  compactedAt: z.string(),
  /** Older copies of the workspace. */
  prunedGenerations: z.array(z.string()),
  reclaimedBlobCount: z.number(),
  reclaimedBlobBytes: z.number(),
  walCheckpointedDbs: z.array(z.string()),
  tombstonesRecorded: z.number(),
  dryRun: z.boolean().exactOptional(),
  removedBlobSha256s: z.array(z.string()).exactOptional(),
  /** Evidence younger than this stays, even if nothing refers to it yet. */
  blobGracePeriodMs: z.number().exactOptional(),
});
export type CompactionResult = z.infer<typeof compactionResultSchema>;
