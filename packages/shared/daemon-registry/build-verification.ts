import { z } from 'zod';
import { optionalBoolean, optionalNullableString, optionalStrings } from './inputs/building-blocks.ts';
import { nullableNumber, nullableString } from './outputs/building-blocks.ts';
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
      conclusion: nullableString,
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
      exitCode: nullableNumber,
      timedOut: z.boolean(),
      durationMs: nullableNumber,
      reason: nullableString,
    }),
  ),
  networkIsolated: z.boolean(),
  filesystemSandboxed: z.boolean(),
  /** How the build was isolated, in words. */
  isolation: z.string(),
  /** The names of the environment variables it saw, never their values. */
  envKeys: z.array(z.string()),
  timeoutMs: z.number(),
  outputSnippet: nullableString,
});
export type LocalBuildEvidence = z.infer<typeof localBuildEvidenceSchema>;

export const buildVerificationSchema = z.object({
  outcome: verificationOutcomeSchema,
  source: z.enum(['ci', 'local']).nullable(),
  notCheckedReason: nullableString,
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
  baseBranch: nullableString,
  ciProvider: ciProviderSchema.nullable(),
  ciRepo: nullableString,
  /** The names of the checks that have to pass. */
  ciChecks: z.array(z.string()),
  updatedAt: nullableString,
});
export type SiteVerificationSettings = z.infer<typeof siteVerificationSettingsSchema>;

/** Only the settings given change. */
export const verificationSetInputSchema = z.strictObject({
  siteUid: z.string(),
  localBuild: optionalBoolean,
  scripts: optionalStrings,
  timeoutMs: positiveIntSchema.exactOptional(),
  envAllowlist: optionalStrings,
  baseBranch: optionalNullableString,
  ciProvider: ciProviderSchema.nullable().exactOptional(),
  ciRepo: optionalNullableString,
  ciChecks: optionalStrings,
});
