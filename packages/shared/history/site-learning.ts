import { z } from 'zod';
import { nonNegativeIntSchema, positiveIntSchema } from '../daemon-registry/primitives.ts';
import { siteExperimentSchema } from './site-experiments.ts';
import { MAX_SITE_WATCHES, siteWatchesSchema, siteWatchSchema } from './site-watches.ts';

/** A site's watches and latest experiments in one short answer for agents. */

export const siteLearningInput = z.strictObject({
  siteUid: z.string().min(1),
  experimentOffset: nonNegativeIntSchema.exactOptional(),
});
export type SiteLearningInput = z.infer<typeof siteLearningInput>;

export const siteLearningSchema = z.strictObject({
  siteUid: z.string(),
  watches: siteWatchesSchema.omit({ siteUid: true, pinnedPath: true }).extend({
    /** Named by row: what the owner watches stays with the owner. */
    items: z
      .array(siteWatchSchema.omit({ value: true, addedAt: true }).extend({ row: positiveIntSchema }))
      .max(MAX_SITE_WATCHES),
  }),
  experiments: z
    .array(
      siteExperimentSchema
        .pick({
          releaseId: true,
          releaseDate: true,
          retrospective: true,
          signedVerdict: true,
          checkpoints: true,
        })
        .extend({ grain: z.enum(['page', 'property']), filterScope: z.string() }),
    )
    .max(3),
  totalExperiments: nonNegativeIntSchema,
  /** Null on the last page. */
  nextExperimentOffset: nonNegativeIntSchema.nullable(),
});
export type SiteLearning = z.infer<typeof siteLearningSchema>;
