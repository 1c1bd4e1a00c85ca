import { z } from 'zod';
import {
  nonNegativeIntSchema,
  positiveIntSchema,
  releaseVerdictSchema,
} from '../daemon-registry/primitives.ts';

/** What the owner expected of a release, beside the figures 7, 14 and 28 days after it. It signs no verdict. */

export const hypothesisSchema = z.string().trim().min(1).max(500);
const revisionSchema = z.string().regex(/^[0-9a-f]{64}$/);

export const siteExperimentsInput = z.strictObject({
  siteUid: z.string().min(1),
  releaseId: positiveIntSchema.exactOptional(),
});
export type SiteExperimentsInput = z.infer<typeof siteExperimentsInput>;

export const siteExperimentSaveInput = z.strictObject({
  siteUid: z.string().min(1),
  releaseId: positiveIntSchema,
  /** Null removes the saved one. */
  hypothesis: hypothesisSchema.nullable(),
  /** The revision the edit is based on. */
  revision: revisionSchema,
});
export type SiteExperimentSaveInput = z.infer<typeof siteExperimentSaveInput>;

export const experimentPeriodSchema = z.strictObject({
  startDate: z.iso.date(),
  endDate: z.iso.date(),
  knownDays: nonNegativeIntSchema,
  clicks: nonNegativeIntSchema.nullable(),
  impressions: nonNegativeIntSchema.nullable(),
});
export type ExperimentPeriod = z.infer<typeof experimentPeriodSchema>;

export const experimentCheckpointSchema = z.strictObject({
  days: z.literal([7, 14, 28]),
  state: z.enum(['ready', 'waiting', 'incomplete', 'unlinked', 'awaiting_deployment', 'changed']),
  before: experimentPeriodSchema,
  after: experimentPeriodSchema,
  readyDate: z.iso.date(),
  /** Releases of the site that fall into these periods too. */
  otherReleases: nonNegativeIntSchema,
});
export type ExperimentCheckpoint = z.infer<typeof experimentCheckpointSchema>;

export const siteExperimentSchema = z.strictObject({
  releaseId: positiveIntSchema,
  releaseDate: z.iso.date(),
  hypothesis: hypothesisSchema.nullable(),
  revision: revisionSchema,
  recordedAt: z.iso.datetime().nullable(),
  /** Recorded after the release. */
  retrospective: z.boolean(),
  /** "invalid" when the release's pages cannot be measured, else a country filter. */
  scope: z.string(),
  /**
   * With any, the checkpoints count these pages worldwide; without, the property under `scope`. The site's own domain where
   * it shares the property with others.
   */
  prefixes: z.array(z.string()),
  signedVerdict: releaseVerdictSchema.exclude(['waiting_gsc_lag']).nullable(),
  notice: z.string().nullable(),
  checkpoints: z.array(experimentCheckpointSchema),
});
export type SiteExperiment = z.infer<typeof siteExperimentSchema>;

export const siteExperimentsSchema = z.strictObject({
  siteUid: z.string(),
  releases: z.array(
    z.strictObject({
      id: positiveIntSchema,
      date: z.iso.date(),
      label: z.string(),
      /** Followed as an experiment. */
      tracked: z.boolean(),
    }),
  ),
  selected: siteExperimentSchema.nullable(),
});
export type SiteExperiments = z.infer<typeof siteExperimentsSchema>;
