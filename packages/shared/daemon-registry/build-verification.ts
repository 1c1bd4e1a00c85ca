import { z } from 'zod';
import { positiveIntSchema } from './primitives.ts';

/** Whether a submitted commit builds: told by the code host's checks, or by a sandboxed build on this computer. */

export const ciProviderSchema = z.enum(['github_checks']);
export const verificationOutcomeSchema = z.enum(['passed', 'failed', 'not_checked']);
export type VerificationOutcome = z.infer<typeof verificationOutcomeSchema>;

export const ciEvidenceSchema = z.object({
  provider: ciProviderSchema,
  repo: z.string(),
  headSha: z.string(),
  /** The names of the checks that have to pass; the three lists below hold those that do not. */
  required: z.array(z.string()),
  checks: z.array(
    z.object({
      name: z.string(),
      status: z.string(),
      conclusion: z.string().nullable(),
      headSha: z.string(),
    }),
  ),
  missing: z.array(z.string()),
  failing: z.array(z.string()),
  pending: z.array(z.string()),
  fetchedAt: z.string(),
});
export type CiEvidence = z.infer<typeof ciEvidenceSchema>;

export const localBuildEvidenceSchema = z.object({
  scripts: z.array(
    z.object({
      name: z.string(),
      outcome: verificationOutcomeSchema,
      exitCode: z.number().nullable(),
      timedOut: z.boolean(),
      durationMs: z.number().nullable(),
      reason: z.string().nullable(),
    }),
  ),
  networkIsolated: z.boolean(),
  filesystemSandboxed: z.boolean(),
  /** How the build was isolated, in words. */
  isolation: z.string(),
  /** The names of the environment variables it saw, never their values. */
  envKeys: z.array(z.string()),
  timeoutMs: z.number(),
  outputSnippet: z.string().nullable(),
});
export type LocalBuildEvidence = z.infer<typeof localBuildEvidenceSchema>;

export const buildVerificationSchema = z.object({
  outcome: verificationOutcomeSchema,
  source: z.enum(['ci', 'local']).nullable(),
  notCheckedReason: z.string().nullable(),
  ci: ciEvidenceSchema.nullable(),
  local: localBuildEvidenceSchema.nullable(),
});
export type BuildVerification = z.infer<typeof buildVerificationSchema>;

/** How a site's submissions are verified. */
export const siteVerificationSettingsSchema = z.object({
  siteUid: z.string(),
  localBuild: z.boolean(),
  scripts: z.array(z.string()),
  timeoutMs: z.number(),
  /** The names of the environment variables a local build may see. */
  envAllowlist: z.array(z.string()),
  baseBranch: z.string().nullable(),
  ciProvider: ciProviderSchema.nullable(),
  ciRepo: z.string().nullable(),
  /** The names of the checks that have to pass. */
  ciChecks: z.array(z.string()),
  updatedAt: z.string().nullable(),
});
export type SiteVerificationSettings = z.infer<typeof siteVerificationSettingsSchema>;

/** Only the settings given change. */
export const verificationSetInputSchema = z.strictObject({
  siteUid: z.string(),
  localBuild: z.boolean().exactOptional(),
  scripts: z.array(z.string()).exactOptional(),
  timeoutMs: positiveIntSchema.exactOptional(),
  envAllowlist: z.array(z.string()).exactOptional(),
  baseBranch: z.string().nullable().exactOptional(),
  ciProvider: ciProviderSchema.nullable().exactOptional(),
  ciRepo: z.string().nullable().exactOptional(),
  ciChecks: z.array(z.string()).exactOptional(),
});
