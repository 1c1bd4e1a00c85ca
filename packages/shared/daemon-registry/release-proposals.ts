import { z } from 'zod';
import {
  optionalBoolean,
  optionalNullableString,
  optionalString,
  optionalStrings,
} from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { nonNegativeIntSchema } from './primitives.ts';

/** Releases proposed from a site's git history, for the owner to accept. */

export const proposalSchema = z.object({
  proposalKey: z.string(),
  siteUid: z.string(),
  /** Whether its commits share a day or a git tag. */
  grouping: z.enum(['day', 'tag']),
  tagName: nullableString,
  /** The branch or reference that deploys. */
  deployRef: z.string(),
  /** The commit before the first one. */
  baseCommit: nullableString,
  firstCommit: z.string(),
  lastCommit: z.string(),
  releaseDate: z.string(),
  commits: z.array(z.object({ sha: z.string(), date: z.string(), subject: z.string() })),
  /** The paths of the pages that the changed files belong to. */
  pages: z.array(z.string()),
  changedFiles: nonNegativeIntSchema,
  /** The changed files that belong to no page. */
  unmappedFiles: nonNegativeIntSchema,
  firstSeenAt: z.string(),
  updatedAt: z.string(),
});
export type ReleaseProposal = z.infer<typeof proposalSchema>;

/** Why a site has proposals, or none. */
export const gitScanSchema = z.object({
  siteUid: z.string(),
  scannedAt: z.string(),
  /** "repo_missing" when the folder is gone, "not_a_repo" when it holds no repository. */
  outcome: z.enum(['ok', 'no_repo', 'repo_missing', 'not_a_repo', 'no_deploy_branch', 'unreadable']),
  reason: nullableString,
  deployRef: nullableString,
  headCommit: nullableString,
  proposalCount: nonNegativeIntSchema,
});
export type GitScan = z.infer<typeof gitScanSchema>;

export const proposalsResultSchema = z.object({
  proposals: z.array(proposalSchema),
  scans: z.array(gitScanSchema),
});
export type ProposalsResult = z.infer<typeof proposalsResultSchema>;

/** What the owner may correct before the proposal is logged as a release. */
export const acceptProposalInputSchema = z.strictObject({
  proposalKey: z.string().min(1).max(200),
  releaseDate: optionalString,
  label: optionalString,
  affectedPrefixes: optionalStrings,
  freezeActive: optionalBoolean,
  notes: optionalNullableString,
});
