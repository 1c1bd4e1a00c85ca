import type { z } from 'zod';
import {
  paidPreviewCapsSchema,
  paidPreviewSchema as servicePaidPreviewSchema,
} from '#shared/daemon-registry/paid-preview.ts';
import { intSchema, microsSchema } from '#shared/daemon-registry/primitives.ts';
import { nullableInt } from '../building-blocks.ts';

/** The price of a paid run. Confirming it sends exactly its payload; nothing else starts a paid run. */
export const paidPreviewSchema = servicePaidPreviewSchema.extend({
  estimatedMicros: microsSchema,
  caps: paidPreviewCapsSchema.extend({
    runCapMicros: intSchema,
    dailyCapMicros: intSchema,
    dailySpentMicros: intSchema,
    dailyRemainingMicros: intSchema,
    siteMonthlyCapMicros: nullableInt,
    siteMonthSpentMicros: nullableInt,
    siteMonthlyRemainingMicros: nullableInt,
  }),
});
export type PaidPreview = z.infer<typeof paidPreviewSchema>;

/** Null when there is nothing to pay, or the run is on its way already. */
export const previewToConfirm = paidPreviewSchema.nullable().default(null);
