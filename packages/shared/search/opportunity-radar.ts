import { z } from 'zod';
import { nonNegativeIntSchema, positiveIntSchema } from '../daemon-registry/primitives.ts';

/** How often searchers click at each position. Counted worldwide, whatever the site's country filter. */
export const opportunityRadarSchema = z.strictObject({
  startDate: z.string(),
  windowDays: positiveIntSchema,
  finalDays: nonNegativeIntSchema,
  truncatedDays: nonNegativeIntSchema,
  linked: z.boolean(),
  stale: z.boolean(),
  /** What a query and page need in 28 days to count. */
  minImpressions: z.number().positive(),
  /** The impressions a site's own rate needs before it replaces an assumed one. */
  minCtrSample: z.number().positive(),
  targets: z.array(
    z.strictObject({
      position: positiveIntSchema,
      ctr: z.number().min(0).max(1),
      /** The impressions behind the site's own rate; null for an assumed rate. */
      sample: z.number().nullable(),
    }),
  ),
});
export type OpportunityRadar = z.infer<typeof opportunityRadarSchema>;
