/*
 * Declares the bridge calls with which the owner follows, answers, limits or stops an agent's work
 * on a Work Order, and sets how submissions are verified. The small schemas above the table are
 * shared, so calls with the same kind of outcome answer in the same shape. In 'verification.set' a
 * setting that is left out differs from one that is null: null is itself a value for the base
 * branch and for the CI provider and repository. The patterns and sentences ahead of the table
 * belong to that call.
 */
import { z } from 'zod';
import {
  ciProviderSchema,
  siteVerificationSettingsSchema,
} from '#shared/daemon-registry/build-verification.ts';
import { workOrderScopeSchema } from '#shared/daemon-registry/inputs/work-orders.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { branchMoveSchema, workOrderLeaseSchema } from '#shared/daemon-registry/outputs/work-orders.ts';
import {
  workOrderEventSchema,
  workOrderSubmissionSummarySchema,
} from '#shared/daemon-registry/work-order-submission.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { nonEmptyText, oneSite, optionalNonEmptyText, textUpTo } from '../building-blocks.ts';
import { call } from '../define.ts';
import { workOrderItemSchema } from '../records/work-order-item.ts';

/**
 * Anchored at both ends, so the whole entry has to be a name: 'build:prod' passes, while 'rm -rf'
 * fails on its space.
 */
const SCRIPT_NAME = /^[A-Za-z0-9:_.-]{1,64}$/;
/**
 * One capital and up to 63 more characters, so 64 at most. 'PUBLIC_URL' passes, 'path' fails on
 * its small letters, and 'PORT=1' fails on the equals sign, which keeps values out of the list.
 */
const ENV_NAME = /^[A-Z][A-Z0-9_]{0,63}$/;
/**
 * Neither half may contain a slash, so there is exactly one: 'a/b.c' passes and 'a/b/c' does not.
 * A full web address fails on its colon and its further slashes.
 */
const REPOSITORY = /^[A-Za-z0-9_.-]+\/[A-Za-z0-9_.-]+$/;
/** How the build checks are to be filled in, by their fields' names on the screen. */
const SCRIPTS =
  'Under “package.json scripts to run”, enter up to 8 names as they stand in package.json, such as check, build.';
/**
 * Given to both ends of the range, which are themselves allowed: 10_000 ms passes and 9_999 ms
 * gets this sentence.
 */
const TIME_LIMIT = 'Enter a time limit of 10 seconds to 60 minutes.';
/**
 * One sentence covers both rules, the form of a name and the length of the list, because either
 * refusal shows it. Two bad names raise it twice, once for each position.
 */
const VARIABLES =
  'Under “Extra environment variables”, enter up to 32 names in capitals, such as PUBLIC_URL, without values.';
/**
 * The input tests compare this sentence word for word, so a new wording has to be made there too.
 */
const CI_REPOSITORY =
  'Enter the GitHub repository for CI checks as owner/name, such as tidewell/website, without the rest of its address.';
/**
 * Shown for a list that is too long as well as for a name that is too long, so it has to state
 * both limits.
 */
const CI_CHECKS = 'Enter up to 32 required check names, each of up to 200 characters.';

/**
 * Strict, and it stays so when 'workOrders.submission' extends it with `withBranch`.
 */
const oneOrder = z.strictObject({ id: nonEmptyText });
/**
 * Renamed so that the result schemas can use the shorthand `workOrder`, which is also the field's
 * name in the answers.
 */
const workOrder = workOrderItemSchema;
/**
 * For changes that answer with the order alone: giving back a lease and setting the scope.
 */
const changedOrder = z.object({ workOrder });
/**
 * For calls that also hand back an event, namely answering a question and attaching a pull
 * request, so that the caller needn't read the events again to get it.
 */
const answeredOrder = z.object({ workOrder, event: workOrderEventSchema });
/**
 * Reading and changing answer alike, so a caller can replace what it shows with the answer to a
 * partial change.
 */
const verificationSettings = z.object({ settings: siteVerificationSettingsSchema });

/** The owner's side of a coding agent's work, and how that work is built and checked. */
export const workOrderAgentCalls = {
  'workOrders.submission': call(
    'Tells what an agent has submitted for a Work Order, what was said about it and who holds it.',
    oneOrder.extend({ withBranch: z.boolean().exactOptional() }),
    z.object({
      workOrder,
      /** Null before the first one. */
      submission: workOrderSubmissionSummarySchema.nullable(),
      events: z.array(workOrderEventSchema),
      lease: workOrderLeaseSchema.strip().nullable(),
      branchMove: branchMoveSchema.exactOptional(),
      comesAlong: z.array(z.string()).exactOptional(),
      outdated: z.string().exactOptional(),
      makerNote: z.string().exactOptional(),
    }),
  ),
  'workOrders.submit': call(
    'Has the work that was handed in last for a Work Order checked once more.',
    oneOrder,
    z.object({ submission: workOrderSubmissionSummarySchema }),
  ),
  'workOrders.answer': call(
    "Answers an agent's question, so that the work can go on.",
    z.strictObject({
      id: nonEmptyText,
      answer: z.string().min(1).max(4_000),
      /** The question. */
      eventId: optionalNonEmptyText,
    }),
    answeredOrder,
  ),
  'workOrders.attachPr': call(
    'Records the pull request of a Work Order.',
    z.strictObject({
      id: nonEmptyText,
      prUrl: z.url('Enter the full address of the pull request, in up to 500 characters.').max(500),
    }),
    answeredOrder,
  ),
  'workOrders.cancel': call(
    'Cancels a Work Order for good, with its lease and its waiting verification.',
    z.strictObject({ id: nonEmptyText, reason: textUpTo(2_000, 'the reason').exactOptional() }),
    z.object({ workOrder, cancelledJobId: nullableString }),
  ),
  'workOrders.releaseLease': call(
    'Takes a Work Order back from the agent that holds it.',
    oneOrder,
    changedOrder,
  ),
  'workOrders.setScope': call(
    'Limits which files the change of a Work Order may touch; null allows the whole repository.',
    z.strictObject({ id: nonEmptyText, scope: workOrderScopeSchema.nullable() }),
    changedOrder,
  ),
  'verification.get': call("Tells how a site's submissions are verified.", oneSite, verificationSettings),
  'verification.set': call(
    "Changes how a site's submissions are verified; only the settings given change.",
    z.strictObject({
      siteUid: nonEmptyText,
      localBuild: z.boolean().exactOptional(),
      scripts: z.array(z.string().regex(SCRIPT_NAME, SCRIPTS)).max(8, SCRIPTS).exactOptional(),
      timeoutMs: z.int().min(10_000, TIME_LIMIT).max(HOUR_MS, TIME_LIMIT).exactOptional(),
      envAllowlist: z.array(z.string().regex(ENV_NAME, VARIABLES)).max(32, VARIABLES).exactOptional(),
      baseBranch: textUpTo(200, 'the base branch').nullable().exactOptional(),
      ciProvider: ciProviderSchema.nullable().exactOptional(),
      ciRepo: z.string().regex(REPOSITORY, CI_REPOSITORY).nullable().exactOptional(),
      ciChecks: z.array(z.string().min(1).max(200, CI_CHECKS)).max(32, CI_CHECKS).exactOptional(),
    }),
    verificationSettings,
  ),
};
