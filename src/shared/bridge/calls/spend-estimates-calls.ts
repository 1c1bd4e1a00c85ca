import { z } from 'zod';
import {
  spendEstimateSchema as serviceSpendEstimateSchema,
  spendEstimatesInputSchemas,
  spendEstimatesOutputSchemas,
} from '#shared/daemon-registry/spend-estimates.ts';
import { noInput } from '../building-blocks.ts';
import { call } from '../define.ts';

export const spendEstimateSchema = serviceSpendEstimateSchema.omit({ heldUntil: true });
export type SpendEstimate = z.infer<typeof spendEstimateSchema>;

/** Paid requests that got no answer, and count against the caps with what they may have cost. */
export const spendEstimatesCalls = {
  'spend.estimates': call(
    'Lists the paid requests whose final charge is open.',
    noInput,
    spendEstimatesOutputSchemas['spend.estimates'].extend({ estimates: z.array(spendEstimateSchema) }),
  ),
  'spend.clearEstimate': call(
    'Stops counting such a request against the caps, once nothing can settle it any more.',
    spendEstimatesInputSchemas['spend.clearEstimate'],
    spendEstimatesOutputSchemas['spend.clearEstimate'],
  ),
};
