import { z } from 'zod';
import { nullableInt, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { intSchema, microsSchema } from '#shared/daemon-registry/primitives.ts';
import { nullableBoolean, nullUnlessGiven, texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

/** How AI crawlers may read a site, and what AI Overviews and Bing made of it. */
export const aiVisibilitySchema = z.object({
  siteUid: z.string(),
  crawlerRules: z.array(
    z.object({
      agent: z.string(),
      status: z.enum(['allowed', 'blocked', 'unknown']),
      directive: nullableString,
      observedAt: nullableString,
    }),
  ),
  aioObservations: z.array(
    z.object({
      id: z.string(),
      query: z.string(),
      observedDate: z.string(),
      aioPresent: nullableBoolean,
      aioCited: nullableBoolean,
      rankPos: nullableInt,
      matchedUrl: nullableString,
      costMicros: intSchema,
      provenance: provenanceSchema.exactOptional(),
    }),
  ),
  bingStatus: z.object({
    connected: z.boolean(),
    indexedUrls: nullableInt,
    /** A calendar day. */
    lastObservedAt: nullableString,
    clicks: nullUnlessGiven.int,
    impressions: nullUnlessGiven.int,
  }),
  /** A price comes only from a dry run, so it is null here. */
  dryRunSerpAioMicros: microsSchema.nullable(),
  /** What such a run would check. */
  trackedSerpQueries: texts,
});
export type AiVisibility = z.infer<typeof aiVisibilitySchema>;
