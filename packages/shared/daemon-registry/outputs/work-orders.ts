import { z } from 'zod';
import { buildVerificationSchema } from '../build-verification.ts';
import { redirectRuleSchema } from '../inputs/work-orders.ts';
import { intSchema, publishPolicySchema, workOrderKindSchema, workOrderStatusSchema } from '../primitives.ts';
import { workOrderEventSchema } from '../work-order-submission.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { localProofRowSchema, verifiedFactRowSchema } from './facts.ts';
import { canaryVerifyResultSchema } from './live-checks.ts';
import { siteReleaseRecordSchema } from './releases.ts';

/** A Work Order as it is stored. */
export const workOrderDtoSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  kind: workOrderKindSchema,
  title: z.string(),
  priority_score: z.number(),
  playbook_slug: z.string(),
  target_urls_json: z.string(),
  redirect_rules_json: z.string(),
  /** Can quote fetched pages and search data. */
  brief_md: z.string(),
  /** The verified facts as they stood when the Work Order was made. */
  facts_snapshot_json: z.string(),
  acceptance_checks_json: z.string(),
  status: workOrderStatusSchema,
  claimed_by_agent: nullableString,
  claimed_at: nullableString,
  lease_expires_at: nullableString,
  branch_name: nullableString,
  commit_sha: nullableString,
  pr_url: nullableString,
  claim_audit_json: nullableString,
  canary_result_json: nullableString,
  url_inspection_json: nullableString,
  release_id: nullableNumber,
  created_at: z.string(),
  updated_at: z.string(),
  /** Names the token that holds the lease, and never is the token. */
  lease_token_id: nullableString,
  /** Where the work starts from. */
  base_commit: nullableString,
  /** The paths a change may touch; null for the whole repository. */
  scope_json: nullableString,
});
export type WorkOrderDto = z.infer<typeof workOrderDtoSchema>;

export const workOrderLeaseSchema = z.strictObject({
  holder: z.string(),
  tokenId: nullableString,
  baseCommit: nullableString,
  leasedAt: z.string(),
});

export const workOrderWithEventSchema = z.strictObject({
  workOrder: workOrderDtoSchema,
  event: workOrderEventSchema,
});

/** Everything an agent needs to carry out a Work Order. */
export const workOrderPackageSchema = z.strictObject({
  workOrder: workOrderDtoSchema,
  site: z.strictObject({
    siteUid: z.string(),
    slug: z.string(),
    name: z.string(),
    domain: z.string(),
    url: z.string(),
    repoPath: nullableString,
    framework: nullableString,
    publishPolicy: publishPolicySchema,
    /** The site has no linked repository, so there is only the brief to work from. */
    auditOnly: z.boolean(),
  }),
  briefMd: z.string(),
  playbookSlug: z.string(),
  playbookMd: z.string(),
  /** Whatever the change claims has to match these. */
  verifiedFacts: z.array(verifiedFactRowSchema),
  localProofItems: z.array(localProofRowSchema),
  targetUrls: z.array(z.string()),
  redirectRules: z.array(redirectRuleSchema),
  acceptanceChecks: z.array(z.string()),
  /** What the live check will ask of the changed pages. */
  canarySpec: z.strictObject({
    urls: z.array(z.string()),
    requireHttp200: z.boolean(),
    maxRedirects: z.number(),
    requireRawHtmlText: z.boolean(),
    requireJsonLd: z.boolean(),
  }),
});
export type WorkOrderPackage = z.infer<typeof workOrderPackageSchema>;

/** Where a branch stands that isn't at the commit any more that was checked, as far as anybody can tell. */
export const branchMoveSchema = z.enum(['moved', 'gone', 'unknown']);
export type BranchMove = z.infer<typeof branchMoveSchema>;

/** The claims of a change, held against the verified facts. */
export const claimAuditSchema = z.strictObject({
  passed: z.boolean(),
  verifiedCount: intSchema,
  unverifiedCount: intSchema,
  findings: z.array(
    z.strictObject({
      category: z.string(),
      /** The claim as the change words it. */
      extracted: z.string(),
      status: z.enum(['verified', 'unverified', 'mismatch']),
      matchedFactKey: nullableString,
      detail: z.string(),
    }),
  ),
});
export type ClaimAudit = z.infer<typeof claimAuditSchema>;

/** What checking a submission found. */
export const workOrderSubmitResultSchema = z.strictObject({
  workOrder: workOrderDtoSchema,
  buildResult: buildVerificationSchema,
  claimAudit: claimAuditSchema,
  /** Null when no live check ran. */
  canaryResult: canaryVerifyResultSchema.nullable(),
  routedToNeedsInput: z.boolean(),
});
export type WorkOrderSubmitResult = z.infer<typeof workOrderSubmitResultSchema>;

/** Verified Work Orders of one site, gathered into one pull request. */
export const releaseBundleSchema = z.strictObject({
  siteUid: z.string(),
  branchName: z.string(),
  title: z.string(),
  workOrderIds: z.array(z.string()),
  publishPolicy: publishPolicySchema,
  dryRun: z.boolean(),
  /** Null when no pull request was opened. */
  prUrl: nullableString,
  release: siteReleaseRecordSchema.nullable(),
  /** What was done, or would be. */
  notes: z.string(),
});
export type ReleaseBundle = z.infer<typeof releaseBundleSchema>;
