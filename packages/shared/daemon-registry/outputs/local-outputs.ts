/*
 * Gathers in one object the answer schemas for prospects, locations, map grids, crawls, business
 * listings and visibility. Each dotted key is paired with the schema that an answer under that
 * name must fit. Most shapes come from neighbouring modules, and only thin wrappers, such as a
 * list under a named key, are built here. Work that can run as a job goes through one of two
 * helpers, which place the work's own answer under `result`.
 */
import { z } from 'zod';
import { closedOkTrue } from './building-blocks.ts';
import { crawlRunResultSchema } from './crawl.ts';
import { dfsRunResultSchema } from './dfs-runs.ts';
import { geoGridSnapshotSchema } from './geo-grid.ts';
import { jobStartSchema, maybeJobSchema } from './jobs.ts';
import {
  appStoreCheckSchema,
  bingSyncResultSchema,
  directoryProfileSchema,
  gbpImportResultSchema,
  gbpSummarySchema,
  gbpSyncResultSchema,
} from './local-sources.ts';
import { prospectAuditResultSchema, prospectSummaryItemSchema } from './prospects.ts';
import { siteLocationSchema } from './site-locations.ts';
import { siteRecordSchema } from './sites.ts';
import {
  visibilityCostProofSchema,
  visibilityPromptSummarySchema,
  visibilityRunBatchResultSchema,
  visibilitySampleSchema,
} from './visibility.ts';

/**
 * Pick the helper by whether an answer may come without a job: `jobStartSchema` refuses `job:
 * null`, as for `crawl.run`, while `maybeJobSchema` accepts it, as for `geoGrid.run`. The strict
 * objects refuse unlisted keys, so a new field must be added here before an answer can carry it.
 */
export const localOutputSchemas = {
  'prospect.list': z.strictObject({ prospects: z.array(prospectSummaryItemSchema) }),
  'prospect.audit': maybeJobSchema(prospectAuditResultSchema),
  'prospect.promote': z.strictObject({ site: siteRecordSchema }),
  'locations.list': z.strictObject({ locations: z.array(siteLocationSchema) }),
  'locations.upsert': z.strictObject({ location: siteLocationSchema }),
  'locations.delete': z.strictObject({ deleted: z.boolean() }),
  'geoGrid.snapshot': geoGridSnapshotSchema,
  'geoGrid.run': maybeJobSchema(dfsRunResultSchema),
  'crawl.run': jobStartSchema(crawlRunResultSchema),
  'gbp.importCsv': gbpImportResultSchema,
  'gbp.sync': gbpSyncResultSchema,
  'gbp.summary': gbpSummarySchema,
  'bing.sync': bingSyncResultSchema,
  'bing.saveApiKey': closedOkTrue,
  'appStore.check': appStoreCheckSchema,
  'directories.list': z.strictObject({ profiles: z.array(directoryProfileSchema) }),
  'directories.check': z.strictObject({ profiles: z.array(directoryProfileSchema), checked: z.number() }),
  'visibility.runBatch': maybeJobSchema(visibilityRunBatchResultSchema),
  'visibility.importManual': z.strictObject({
    sample: visibilitySampleSchema,
    summary: visibilityPromptSummarySchema,
  }),
  'visibility.list': z.strictObject({
    summaries: z.array(visibilityPromptSummarySchema),
    samples: z.array(visibilitySampleSchema),
    costProof: visibilityCostProofSchema,
  }),
};
