import { z } from 'zod';
import { nonNegativeIntSchema } from './primitives.ts';

/** Releases proposed from a site's git history, for the owner to accept. */

export const proposalSchema = z.object({
  proposalKey: z.string(),
  siteUid: z.string(),
  /** Whether its commits share a day or a git tag. */
  grouping: z.enum(['day', 'tag']),
  tagName: z.string().nullable(),
  /** The branch or reference that deploys. */
  deployRef: z.string(),
  /** The commit before the first one. */
  baseCommit: z.string().nullable(),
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
  reason: z.string().nullable(),
  deployRef: z.string().nullable(),
  headCommit: z.string().nullable(),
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
  releaseDate: z.string().exactOptional(),
  label: z.string().exactOptional(),
  affectedPrefixes: z.array(z.string()).exactOptional(),
  freezeActive: z.boolean().exactOptional(),
  notes: z.string().nullable().exactOptional(),
});
