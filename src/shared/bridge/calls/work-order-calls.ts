/*
 * Declares the bridge calls that carry a Work Order from its creation to its release. An order is
 * created and listed, its brief can be exported, verified orders of one site are bundled into a
 * release, and the merge and then the day of going live are recorded. Strict input schemas refuse
 * unknown fields, and the item schema is shared, so listing, creating and marking as merged give
 * an order in the same shape. The input and result of the deployment call come whole from the
 * releases module.
 */
import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { workOrderScopeSchema } from '#shared/daemon-registry/inputs/work-orders.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import {
  publishPolicySchema,
  workOrderKindSchema,
  workOrderStatusSchema,
} from '#shared/daemon-registry/primitives.ts';
import { confirmDeploymentInput, confirmDeploymentResult } from '#shared/releases/verification-trail.ts';
import { investigationSourceSchema } from '#shared/search/investigation-source.ts';
import { LONGEST_WORK_ORDER_TITLE } from '#shared/work-order-title.ts';
import { nonEmptyText, texts, textUpTo } from '../building-blocks.ts';
import { call } from '../define.ts';
import { workOrderItemSchema } from '../records/work-order-item.ts';

/**
 * The defaults decide what a short request does. 'workOrders.create' makes a 'ready' order and
 * doesn't override a freeze unless told to, and 'workOrders.bundlePr' only tells what it would do
 * until `dryRun` is sent as false. Both need at least one entry in their list of pages or orders,
 * so an empty array is refused. Optional fields marked exact may be left out but not sent as
 * undefined. In a list, a missing `total` means that all the orders are there.
 */
export const workOrderCalls = {
  'workOrders.list': call(
    "Lists a site's Work Orders, or those in one status.",
    z.strictObject({ siteUid: nonEmptyText, status: workOrderStatusSchema.exactOptional() }),
    z.object({
      workOrders: z.array(workOrderItemSchema),
      /** How many there are, where not all are listed. */
      total: z.number().exactOptional(),
    }),
  ),
  'workOrders.create': call(
    "Creates a Work Order for one or more of a site's pages.",
    z.strictObject({
      siteUid: nonEmptyText,
      kind: workOrderKindSchema,
      title: textUpTo(LONGEST_WORK_ORDER_TITLE, 'the title').min(1),
      playbookSlug: textUpTo(64, 'the playbook slug').min(1).exactOptional(),
      targetUrls: z.array(nonEmptyText).min(1),
      /** The comparison that it was opened from. */
      investigation: investigationSourceSchema.exactOptional(),
      briefMd: textUpTo(32_000, 'the brief').exactOptional(),
      locality: textUpTo(120, 'the target locality').exactOptional(),
      forceOverrideFreeze: z.boolean().default(false),
      status: z.enum(['draft', 'ready']).default('ready'),
      scope: workOrderScopeSchema.exactOptional(),
    }),
    z.object({
      workOrder: workOrderItemSchema,
      /** For the owner, word for word. */
      warnings: texts,
      /** A release holds one of its pages, so nobody may start yet. */
      heldByFreeze: z.boolean(),
    }),
  ),
  'workOrders.exportBrief': call(
    'Writes a brief of one Work Order that needs nothing else to be understood.',
    z.strictObject({ id: nonEmptyText }),
    z.object({
      workOrderId: z.string(),
      markdown: z.string(),
      /** Null when it was not saved as a file. */
      filePath: nullableString,
    }),
  ),
  'workOrders.bundlePr': call(
    'Ships verified Work Orders of one site as one release, or tells what that would do.',
    z.strictObject({
      siteUid: nonEmptyText,
      workOrderIds: z.array(nonEmptyText).min(1),
      title: z.string().max(LONGEST_WORK_ORDER_TITLE).exactOptional(),
      dryRun: z.boolean().default(true),
    }),
    z.object({
      branchName: z.string(),
      title: z.string(),
      workOrderIds: texts,
      publishPolicy: publishPolicySchema,
      dryRun: z.boolean(),
      prUrl: nullableString,
      notes: z.string(),
    }),
  ),
  'workOrders.markMerged': call(
    'Records that the change of a Work Order was merged.',
    z.strictObject({ id: nonEmptyText, commitSha: optionalString, prUrl: optionalString }),
    z.object({ workOrder: workOrderItemSchema }),
  ),
  'workOrders.confirmDeployment': call(
    'Records the day on which a merged Work Order went live, which starts or moves its release.',
    confirmDeploymentInput,
    confirmDeploymentResult,
  ),
};
