import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import {
  paidConfirmInputSchema,
  paidPreviewMethodSchema,
  paidRunModeSchema,
} from '#shared/daemon-registry/paid-preview.ts';
import { clientGroupSchema, nonNegativeIntSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';
import { appJobSchema } from '../records/app-job.ts';
import { dfsDryRunSchema } from '../records/dfs-dry-run.ts';

/** The free collections, and checks bought from the search-data provider. */
export const runsCalls = {
  'runs.snapshot': call(
    'Starts the free daily snapshot of one site, a group or all sites.',
    z.strictObject({
      siteUid: optionalString,
      group: z.enum(['all', ...clientGroupSchema.options]).exactOptional(),
    }),
    z.object({ job: appJobSchema, queuedSites: nonNegativeIntSchema, message: z.string() }),
  ),
  'runs.gscBackfill': call(
    'Starts to collect the past months of a site from Search Console, free.',
    z.strictObject({ siteUid: nonEmptyText, months: z.int().min(1).max(16).default(16) }),
    z.object({ job: appJobSchema, message: z.string() }),
  ),
  'runs.dfs': call(
    'Prices a provider check, or picks up finished results for free.',
    z.strictObject({
      siteUid: optionalString,
      command: z.enum(['serp_aio', 'maps_grid_5x5', 'maps_grid_7x7', 'keywords', 'collect_pending']),
      query: z.string().trim().min(1).max(200).exactOptional(),
      mode: paidRunModeSchema.default('queued'),
      /** Only the free pickup may run without one. */
      dryRun: z.boolean().default(true),
    }),
    dfsDryRunSchema,
  ),
  'paid.confirm': call(
    'Starts the paid run that a price preview showed. A second confirmation answers the same run.',
    paidConfirmInputSchema.omit({ async: true }),
    z.object({
      previewId: z.string(),
      method: paidPreviewMethodSchema,
      job: appJobSchema,
      /** An earlier confirmation had started it. */
      deduplicated: z.boolean(),
    }),
  ),
};
