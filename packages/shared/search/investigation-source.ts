import { z } from 'zod';
import { nonNegativeIntSchema } from '../daemon-registry/primitives.ts';

/** One page's clicks in two periods. */
export const investigationWindowSchema = z.strictObject({
  preStart: z.iso.date(),
  preEnd: z.iso.date(),
  postStart: z.iso.date(),
  postEnd: z.iso.date(),
  preClicks: nonNegativeIntSchema,
  postClicks: nonNegativeIntSchema,
});
export type InvestigationWindow = z.infer<typeof investigationWindowSchema>;

/** The search comparison that a Work Order was created from. */
export const investigationSourceSchema = investigationWindowSchema.extend({
  path: z.string().min(1).max(2048),
  /** Stands behind a shorter comparison. */
  supporting28Days: investigationWindowSchema.exactOptional(),
});
