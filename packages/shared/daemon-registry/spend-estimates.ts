import { z } from 'zod';
import { noInput, optionalNullableString } from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { intSchema, positiveIntSchema } from './primitives.ts';

/**
 * Paid requests that got no answer. Their estimated cost counts against the spend caps until the charge settles or
 * the owner clears it.
 */

export const spendEstimateSchema = z.object({
  /** The row in the spend ledger. */
  ledgerId: intSchema,
  /** When the request was reserved. */
  at: z.string(),
  siteUid: nullableString,
  command: z.string(),
  endpoint: z.string(),
  estimatedMicros: intSchema,
  /** Why it is an estimate. */
  note: nullableString,
  /** The free pickup can still settle the charge, so it may not be cleared yet. */
  waitingForPickup: z.boolean(),
  /** For a live request, which no pickup can collect: when its hold runs out and the owner may clear it. */
  heldUntil: optionalNullableString,
});
export type SpendEstimate = z.infer<typeof spendEstimateSchema>;

export const spendEstimatesInputSchemas = {
  'spend.estimates': noInput,
  'spend.clearEstimate': z.strictObject({ ledgerId: positiveIntSchema }),
};

export const spendEstimatesOutputSchemas = {
  'spend.estimates': z.object({ estimates: z.array(spendEstimateSchema), totalMicros: intSchema }),
  'spend.clearEstimate': z.object({
    ledgerId: intSchema,
    /** False when it was no longer an estimate. */
    cleared: z.boolean(),
    clearedMicros: intSchema,
    /** The row's status once the call is done. */
    status: z.string(),
  }),
};
