import { z } from 'zod';

export const siteExportResultSchema = z.object({
  outputPath: z.string(),
  bytes: z.number(),
  files: z.number(),
  evidenceFiles: z.number(),
  missingEvidence: z.number(),
  rows: z.number(),
  /** An export that does not read back as written is a failure, not an answer. */
  verified: z.literal(true),
  createdAt: z.string(),
});
export type SiteExportResult = z.infer<typeof siteExportResultSchema>;
