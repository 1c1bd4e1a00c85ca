import { z } from 'zod';
import { intSchema } from '../daemon-registry/primitives.ts';
import { investigationWindowSchema } from '../search/investigation-source.ts';

/** One page's clicks in two periods of equal length, counted worldwide. */
export const reviewWindowSchema = investigationWindowSchema.extend({ clicksChange: intSchema });
export type ReviewWindow = z.infer<typeof reviewWindowSchema>;

/** A site's strongest search opportunity, or the next check worth making. */
export const opportunityReviewSchema = z.strictObject({
  siteUid: z.string(),
  slug: z.string(),
  domain: z.string(),
  state: z.enum([
    'investigate',
    'watch',
    'frozen',
    'in_progress',
    'blocked',
    'unlinked',
    'incomplete',
    'stale',
    'clear',
  ]),
  confidence: z.enum(['strong', 'moderate', 'limited', 'unknown']),
  url: z.string().nullable(),
  path: z.string().nullable(),
  /** The last Search Console day compared. */
  through: z.iso.date().nullable(),
  /** Seven days against seven. */
  week: reviewWindowSchema.nullable(),
  /** 28 days against 28. */
  longer: reviewWindowSchema.nullable(),
  headline: z.string(),
  reason: z.string(),
  next: z.string(),
  /** How to verify what was found, or what to watch. */
  verify: z.string(),
  freezeUntil: z.string().nullable(),
  /** The Work Order already on it. */
  workOrderId: z.string().nullable(),
});
export type OpportunityReview = z.infer<typeof opportunityReviewSchema>;
