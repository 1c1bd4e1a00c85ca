import { z } from 'zod';
import { activityEventStatusSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

/** Something an agent or the service did. */
export const activityEventSchema = z.strictObject({
  id: z.union([z.string(), z.number()]),
  ts: z.string(),
  actor: z.string(),
  toolOrAction: z.string(),
  domain: z.string(),
  siteUid: nullableString.exactOptional(),
  status: activityEventStatusSchema,
  summary: z.string(),
  payloadJson: z.string(),
  /** The request that waits for the owner's approval. */
  approvalId: nullableString.exactOptional(),
});
export type ActivityEvent = z.infer<typeof activityEventSchema>;
