import { z } from 'zod';
import {
  nullableInt,
  nullableNumber,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  intSchema,
  releaseDetectionSourceSchema,
  releaseVerdictSchema,
} from '#shared/daemon-registry/primitives.ts';
import {
  readBackBlockerSchema as serviceReadBackBlockerSchema,
  readBackMetricTestSchema as serviceReadBackMetricTestSchema,
} from '#shared/releases/read-back.ts';
import { texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

/** Reasons, tests and outcomes are any text here, so that a new one doesn't cost the window all the releases. */

export const readBackBlockerSchema = serviceReadBackBlockerSchema.extend({
  reason: z.string(),
  unit: nullableString,
});
export type ReadBackBlocker = z.infer<typeof readBackBlockerSchema>;

export const readBackMetricTestSchema = serviceReadBackMetricTestSchema
  .omit({ dispersion: true, effective_counts: true })
  .extend({
    test: z.string(),
    floor: z.object({ met: z.boolean(), metric: z.string(), have: z.number(), need: z.number() }).nullable(),
    outcome: z.string(),
  });
export type ReadBackMetricTest = z.infer<typeof readBackMetricTestSchema>;

/** A release's search figures before and after it. */
export const readBackMetricsSchema = z.object({
  /** The two periods in words. */
  preWindow: z.string(),
  postWindow: z.string(),
  preClicks: nullableNumber,
  postClicks: nullableNumber,
  clicksDeltaPct: nullableNumber,
  preImpressions: nullableNumber,
  postImpressions: nullableNumber,
  prePosition: nullableNumber,
  postPosition: nullableNumber,
  gscLagDays: intSchema.exactOptional(),
  /** When a provisional verdict turns final, or an open one should have enough data. */
  readyDate: nullableString.exactOptional(),
  windowDays: intSchema,
  preStart: nullableString,
  preEnd: nullableString,
  postStart: nullableString,
  postEnd: nullableString,
  impressionsDeltaPct: nullableNumber,
  positionDelta: nullableNumber,
  preCtrPct: nullableNumber,
  postCtrPct: nullableNumber,
  /** In percentage points. */
  ctrDeltaPp: nullableNumber,
  preKnownDays: nullableInt,
  postKnownDays: nullableInt,
  /** More data can no longer change the verdict. */
  isFinal: z.boolean(),
  daysUntilReady: nullableInt,
  siteFinalDataDate: nullableString,
  blockers: z.array(readBackBlockerSchema),
  metricTests: z.array(readBackMetricTestSchema),
  methodSummary: nullableString,
  evidenceSource: z.enum(['live', 'signed', 'signed_legacy', 'reevaluated']),
  /** What the owner had signed off, when it was computed again. */
  provisionalSignedVerdict: releaseVerdictSchema.nullable(),
  summary: z.string(),
});
export type ReadBackMetrics = z.infer<typeof readBackMetricsSchema>;

export const releaseCardSchema = z.object({
  id: intSchema,
  site_uid: z.string(),
  release_date: z.string(),
  label: z.string(),
  commit_sha: nullableString,
  detection_source: releaseDetectionSourceSchema,
  /** A merged pull request whose deployment nobody has confirmed. */
  awaitingDeployment: z.boolean().exactOptional(),
  issues: texts,
  /** Without pages, or with "/" alone, it is a release of the whole site. */
  affected_prefixes: texts,
  /** The day of the read-back. */
  post_crawl_read_date: nullableString,
  /** Stays on when the last day of the freeze is over. */
  freeze_active: z.boolean(),
  /** Whether its pages are held today */
  frozen: z.boolean(),
  verdict: releaseVerdictSchema.nullable(),
  verdict_signed_at: nullableString,
  notes: nullableString,
  /** Null for a release without a read-back. */
  metrics: readBackMetricsSchema.nullable(),
  provenance: provenanceSchema.exactOptional(),
});
export type ReleaseCard = z.infer<typeof releaseCardSchema>;
