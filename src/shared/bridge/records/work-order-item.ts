import { z } from 'zod';
import { redirectRuleSchema } from '#shared/daemon-registry/inputs/work-orders.ts';
import { nullableInt, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { claimAuditSchema } from '#shared/daemon-registry/outputs/work-orders.ts';
import { workOrderKindSchema, workOrderStatusSchema } from '#shared/daemon-registry/primitives.ts';
import { texts } from '../building-blocks.ts';
import { canaryResultSchema } from './canary-result.ts';

/** A factual claim of a submitted change, held against the site's verified facts. */
export const claimAuditFindingSchema = claimAuditSchema.shape.findings.element.strip();
export type ClaimAuditFinding = z.infer<typeof claimAuditFindingSchema>;

/** A Work Order as the window sees it: named as it is stored, with its lists and records read. */
export const workOrderItemSchema = z.object({
  id: z.string(),
  site_uid: z.string(),
  kind: workOrderKindSchema,
  title: z.string(),
  priority_score: z.number(),
  playbook_slug: z.string(),
  /** Addresses or paths, as they were written when the order was made. */
  target_urls: texts,
  redirect_rules: z.array(redirectRuleSchema.strip()),
  brief_md: z.string(),
  acceptance_checks: texts,
  status: workOrderStatusSchema,
  claimed_by_agent: nullableString,
  claimed_at: nullableString,
  lease_expires_at: nullableString,
  branch_name: nullableString,
  commit_sha: nullableString,
  pr_url: nullableString,
  /** Null before the first audit. */
  claim_audit: claimAuditSchema
    .strip()
    .extend({
      findings: z.array(claimAuditFindingSchema),
    })
    .nullable(),
  /** Null before the first live check. */
  canary_result: canaryResultSchema.nullable(),
  url_inspection_summary: nullableString,
  release_id: nullableInt,
  created_at: z.string(),
  updated_at: z.string(),
  /** The paths a change may touch; without them, the whole repository. */
  scope: texts.nullable().exactOptional(),
});
export type WorkOrderItem = z.infer<typeof workOrderItemSchema>;
