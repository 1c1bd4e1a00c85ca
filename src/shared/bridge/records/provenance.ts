import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { microsSchema, nonNegativeIntSchema } from '#shared/daemon-registry/primitives.ts';

/** Where a figure came from. */
export const provenanceSchema = z.object({
  /** The store, view or service it was read from. */
  source: z.string(),
  observedAt: nullableString,
  sampleSize: nonNegativeIntSchema.nullable().exactOptional(),
  /** A paid answer that was already there. */
  cacheHit: z.boolean().nullable().exactOptional(),
  paidMicros: microsSchema.nullable().exactOptional(),
  /** The stored evidence it rests on. */
  blobSha256: nullableString.exactOptional(),
  /** How it was derived, in a sentence. */
  note: z.string().exactOptional(),
});
export type Provenance = z.infer<typeof provenanceSchema>;
