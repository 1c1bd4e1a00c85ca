import { z } from 'zod';

export const crawlRunResultSchema = z.strictObject({
  siteUid: z.string(),
  runId: z.number(),
  status: z.enum(['ok', 'partial', 'failed']),
  pagesCrawled: z.number(),
  /** Pages whose text appears only once scripts have run. */
  domDiffGapsCount: z.number(),
  /** Pages that hardly any other page links to. */
  linkStarvationCount: z.number(),
  competitorDiffsCount: z.number(),
  findingsStored: z.number(),
  outcome: z.enum(['completed', 'robots_unavailable', 'site_unreachable']).exactOptional(),
  redirectDuplicateCount: z.number().exactOptional(),
});
export type CrawlRunResult = z.infer<typeof crawlRunResultSchema>;
