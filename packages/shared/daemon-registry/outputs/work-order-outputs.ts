import { z } from 'zod';
import { workOrderClaimInputSchema } from '../inputs/work-orders.ts';
import { workOrderEventSchema, workOrderSubmissionSummarySchema } from '../work-order-submission.ts';
import { nullableString } from './building-blocks.ts';
import { jobStartSchema } from './jobs.ts';
import {
  canaryVerifyResultSchema,
  scheduledUrlInspectionSchema,
  urlInspectionRunResultSchema,
} from './live-checks.ts';
import { siteReleaseRecordSchema } from './releases.ts';
import {
  branchMoveSchema,
  releaseBundleSchema,
  workOrderDtoSchema,
  workOrderLeaseSchema,
  workOrderPackageSchema,
  workOrderSubmitResultSchema,
  workOrderWithEventSchema,
} from './work-orders.ts';

const workOrder = workOrderDtoSchema;

export const workOrderOutputSchemas = {
  'workOrders.list': z.strictObject({
    workOrders: z.array(workOrderDtoSchema),
    /** How many there are, where they don't all fit into the answer. */
    total: z.number().exactOptional(),
  }),
  'workOrders.get': z.strictObject({ package: workOrderPackageSchema }),
  'workOrders.create': z.strictObject({
    workOrder,
    warnings: z.array(z.string()),
    /** A release holds one of its pages, so nobody may start yet. */
    heldByFreeze: z.boolean(),
  }),
  'workOrders.claim': z.strictObject({ workOrder, action: workOrderClaimInputSchema.shape.action }),
  'workOrders.submit': jobStartSchema(workOrderSubmitResultSchema)
    .extend({ workOrder, submission: workOrderSubmissionSummarySchema })
    .strict(),
  'workOrders.bundlePr': releaseBundleSchema,
  'workOrders.exportBrief': z.strictObject({
    workOrderId: z.string(),
    markdown: z.string(),
    /** Null when the brief was not written to a file. */
    filePath: nullableString,
  }),
  'workOrders.markMerged': z.strictObject({ workOrder, release: siteReleaseRecordSchema.nullable() }),
  'canary.verify': canaryVerifyResultSchema,
  'urlInspection.run': urlInspectionRunResultSchema,
  'urlInspection.list': z.strictObject({ inspections: z.array(scheduledUrlInspectionSchema) }),
  'workOrders.wait': z.strictObject({
    workOrder,
    changed: z.boolean(),
    timedOut: z.boolean(),
    submission: workOrderSubmissionSummarySchema.nullable(),
    /** The question that still waits for the owner. */
    openQuestion: workOrderEventSchema.nullable(),
  }),
  'workOrders.ask': workOrderWithEventSchema,
  'workOrders.answer': workOrderWithEventSchema,
  'workOrders.attachPr': workOrderWithEventSchema,
  'workOrders.cancel': z.strictObject({
    workOrder,
    event: workOrderEventSchema,
    /** The check of a submission that was stopped with it. */
    cancelledJobId: nullableString,
  }),
  'workOrders.submission': z.strictObject({
    workOrder,
    submission: workOrderSubmissionSummarySchema.nullable(),
    events: z.array(workOrderEventSchema),
    lease: workOrderLeaseSchema.nullable(),
    branchMove: branchMoveSchema.exactOptional(),
    /** Commits below the checked work that its branch brings along, each with its subject. */
    comesAlong: z.array(z.string()).exactOptional(),
    /** Why checked work had better not be merged any more. */
    outdated: z.string().exactOptional(),
    /** For the owner, word for word: that an agent made the order. */
    makerNote: z.string().exactOptional(),
  }),
  'workOrders.setScope': z.strictObject({ workOrder }),
};
