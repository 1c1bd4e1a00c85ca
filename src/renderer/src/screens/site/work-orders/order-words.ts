import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { ownEntry } from '#shared/own-entry.ts';
import { DEFAULT_PLAYBOOKS } from '#shared/work-orders/default-playbooks.ts';
import { plural } from '../../../components/format/figures.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

/** The words that everything about Work Orders shares. */

type Kind = WorkOrderItem['kind'];
type Status = WorkOrderItem['status'];
type ClaimAudit = NonNullable<WorkOrderItem['claim_audit']>;

const KIND_LABELS: Readonly<Record<Kind, string>> = {
  page_refresh: 'Page Refresh',
  local_service: 'Local Service Page',
  local_suburb: 'Local Suburb Page (Anti-Doorway)',
  consolidation_redirect: 'Consolidation & Redirect',
  technical_repair: 'Technical Repair',
  app_landing: 'App Landing Page',
  new_content: 'New Content / Editorial Guide',
};

export const KIND_OPTIONS = (Object.keys(KIND_LABELS) as Kind[]).map((value) => ({
  value,
  label: `${KIND_LABELS[value]} (${DEFAULT_PLAYBOOKS[value]}.md)`,
}));

interface StatusWords {
  label: string;
  tone: StatusTone;
  icon?: 'freeze' | 'none';
}

const DRAFT: StatusWords = { label: 'Draft', tone: 'neutral', icon: 'none' };

const STATUSES: Readonly<Record<Status, StatusWords>> = {
  draft: DRAFT,
  ready: { label: 'Ready', tone: 'data' },
  claimed: { label: 'Claimed', tone: 'data' },
  submitted: { label: 'Submitted', tone: 'data' },
  verifying: { label: 'Verifying', tone: 'warn' },
  needs_input: { label: 'Needs Input', tone: 'warn' },
  held_freeze: { label: 'Held (Freeze)', tone: 'warn', icon: 'freeze' },
  pr_open: { label: 'PR Open', tone: 'data' },
  merged: { label: 'Merged', tone: 'pass' },
  verified_live: { label: 'Verified Live', tone: 'pass' },
  abandoned: { label: 'Abandoned', tone: 'fail' },
  cancelled: { label: 'Cancelled', tone: 'fail' },
};

export function statusMeta(status: string): StatusWords {
  return ownEntry<StatusWords>(STATUSES, status) ?? DRAFT;
}

/** Nothing about these changes any more. An abandoned order is none of them: another agent may take it. */
export const FINISHED: ReadonlySet<Status> = new Set(['merged', 'verified_live', 'cancelled']);

export type LaneId = Exclude<Status, 'cancelled'> | 'all';

/** Cancelled orders are listed under "All" only. */
const LANES = ['all', ...Object.keys(STATUSES).filter((status) => status !== 'cancelled')] as LaneId[];
/** These come and go with their orders. */
const PASSING: ReadonlySet<LaneId> = new Set(['draft', 'claimed', 'verifying', 'merged', 'abandoned']);

/**
 * The lanes to show, with how many orders are in each; null while that is unknown. The total is that of an answer which
 * leaves some out, finished ones first: nobody knows then how many of those there are.
 */
export function coreLanes(orders: readonly Pick<WorkOrderItem, 'status'>[] | undefined, total?: number) {
  const countIn = (lane: LaneId) => {
    if (lane === 'all') return total ?? orders?.length;
    if (total !== undefined && FINISHED.has(lane)) return null;
    return orders?.filter(({ status }) => status === lane).length;
  };
  return LANES.map((id) => ({
    id,
    label: id === 'all' ? 'All' : statusMeta(id).label,
    count: countIn(id) ?? null,
  })).filter(({ id }) => !PASSING.has(id) || orders?.some(({ status }) => status === id));
}

export type StageState = 'pending' | 'active' | 'done' | 'warn' | 'fail';

const PIPELINE_LABELS = ['Ready', 'Claimed', 'Build', 'Claims', 'PR / Merge', 'Live + 72h'];

interface Progress {
  /** How many stages are behind it */
  done: number;
  /** How it stands at the next one */
  state?: StageState;
  caption?: string;
}

const PROGRESS: Readonly<Record<Status, Progress>> = {
  draft: { done: 0, state: 'active', caption: 'Draft · no agent can take it' },
  ready: { done: 0, state: 'active' },
  held_freeze: { done: 0, state: 'warn', caption: 'Held by route freeze' },
  cancelled: { done: 0, state: 'fail', caption: 'Cancelled' },
  claimed: { done: 1, state: 'active' },
  abandoned: { done: 1, state: 'fail', caption: 'Lease expired' },
  submitted: { done: 2, state: 'active' },
  verifying: { done: 3, state: 'active' },
  needs_input: { done: 3, state: 'warn', caption: 'Blocked: ungrounded claim' },
  pr_open: { done: 4, state: 'active' },
  merged: { done: 5, state: 'active' },
  verified_live: { done: 6 },
};

const BUILD_FAILED: Progress = { done: 2, state: 'fail', caption: 'Blocked: the build failed' };

/** How far an order has come. The build is that of its latest submission, once it is known. */
export function buildLifecyclePipeline(
  order: Pick<WorkOrderItem, 'status' | 'claim_audit'>,
  build?: 'passed' | 'failed' | 'not_checked',
) {
  const { done, state = 'pending', caption = null } = progressOf(order, build) ?? { done: 0 };
  // Whoever is about to merge must not take a build that nobody has checked for one that passed.
  const isUnproven = build === 'not_checked' && !FINISHED.has(order.status);
  const stateOf = (label: string, index: number): StageState => {
    if (index === done) return state;
    return index > done || (isUnproven && label === 'Build') ? 'pending' : 'done';
  };
  return {
    stages: PIPELINE_LABELS.map((label, index) => ({ label, state: stateOf(label, index) })),
    caption,
  };
}

function progressOf(
  { status, claim_audit: audit }: Pick<WorkOrderItem, 'status' | 'claim_audit'>,
  build: 'passed' | 'failed' | 'not_checked' | undefined,
): Progress | undefined {
  // The build is checked first, and until all checks are done nobody knows how it went.
  if (status === 'verifying' && !build) return PROGRESS.submitted;
  if (status !== 'needs_input') return PROGRESS[status];
  if (build === 'failed') return BUILD_FAILED;
  // An agent also needs input when it has only asked something: then no claim is to blame.
  return PROGRESS[!audit || audit.passed ? 'claimed' : status];
}

/** Why the claims of a change did not pass, in short. */
export function claimFlagLabel({ findings, unverifiedCount }: ClaimAudit): string {
  const count = (wanted: string) => findings.filter(({ status }) => status === wanted).length;
  const mismatches = count('mismatch');
  if (mismatches > 0) return plural(mismatches, 'mismatch', 'mismatches');
  const unverified = Math.max(unverifiedCount, count('unverified'));
  return unverified > 0 ? `${unverified} unverified` : 'Not passed';
}
