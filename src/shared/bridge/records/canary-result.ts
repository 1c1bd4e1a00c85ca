import { z } from 'zod';
import { canaryVerifyResultSchema } from '#shared/daemon-registry/outputs/live-checks.ts';

const { deadAssets, checks } = canaryVerifyResultSchema.shape;

/** What a live page looked like to a visitor. */
export const canaryResultSchema = canaryVerifyResultSchema.strip().extend({
  deadAssets: z.array(deadAssets.element.strip()),
  checks: z.array(checks.element.strip()),
});
export type CanaryResult = z.infer<typeof canaryResultSchema>;
