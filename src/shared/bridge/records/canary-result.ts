import { z } from 'zod';
import { canaryVerifyResultSchema } from '#shared/daemon-registry/outputs/live-checks.ts';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { nullableInt } from '../building-blocks.ts';

const { deadAssets, checks } = canaryVerifyResultSchema.shape;

/** What a live page looked like to a visitor. */
export const canaryResultSchema = canaryVerifyResultSchema.strip().extend({
  httpStatus: nullableInt,
  redirectHops: intSchema,
  deadAssets: z.array(deadAssets.element.strip().extend({ status: nullableInt })),
  checks: z.array(checks.element.strip()),
});
export type CanaryResult = z.infer<typeof canaryResultSchema>;
