import { z } from 'zod';
import { releaseVerdictSchema } from '../daemon-registry/primitives.ts';
import { readBackBlockerSchema, readBackMethodSchema, readBackMetricTestSchema } from './read-back.ts';

/** One release with its read-back. */
export const releaseVerdictCardSchema = z.object({
  releaseId: z.number(),
  label: z.string(),
  releaseDate: z.string(),
  commitSha: z.string().nullable(),
  affectedPrefixes: z.array(z.string()),
  freezeActive: z.boolean(),
  /** The day of the read-back, on which the release's route freeze ends too. */
  postCrawlReadDate: z.string().nullable(),
  verdict: releaseVerdictSchema,
  signedAt: z.string().nullable(),
  windowDays: z.number(),
  gscLagDays: z.number(),
  preStart: z.string().nullable(),
  preEnd: z.string().nullable(),
  postStart: z.string().nullable(),
  postEnd: z.string().nullable(),
  preClicks: z.number().nullable(),
  postClicks: z.number().nullable(),
  clicksDeltaPct: z.number().nullable(),
  preImpressions: z.number().nullable(),
  postImpressions: z.number().nullable(),
  impressionsDeltaPct: z.number().nullable(),
  preAvgPosition: z.number().nullable(),
  postAvgPosition: z.number().nullable(),
  positionDelta: z.number().nullable(),
  preCtrPct: z.number().nullable(),
  postCtrPct: z.number().nullable(),
  /** In percentage points. */
  ctrDeltaPp: z.number().nullable(),
  preDailyClicksAvg: z.number().nullable(),
  postDailyClicksAvg: z.number().nullable(),
  preKnownDays: z.number().nullable(),
  postKnownDays: z.number().nullable(),
  summary: z.string(),
  isFinal: z.boolean(),
  readyDate: z.string().nullable(),
  daysUntilReady: z.number().nullable(),
  asOfDate: z.string().nullable(),
  siteFinalDataDate: z.string().nullable(),
  blockers: z.array(readBackBlockerSchema),
  metricTests: z.array(readBackMetricTestSchema),
  method: readBackMethodSchema.nullable(),
  /**
   * Computed now, or stored at the sign-off; "signed_legacy" is a sign-off kept without its tests, "reevaluated" a
   * provisional one that was computed again once its window was full.
   */
  evidenceSource: z.enum(['live', 'signed', 'signed_legacy', 'reevaluated']),
  /** What the owner had signed off, when it was computed again. */
  provisionalSignedVerdict: releaseVerdictSchema.nullable(),
});
export type ReleaseVerdictCard = z.infer<typeof releaseVerdictCardSchema>;
