import type { WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';

export interface Progress extends Pick<TrailOrder, 'live' | 'verdict'> {
  status: WorkOrderStatus;
  isDeployed: boolean;
  /** Whether anybody knows that the submitted work builds. */
  isBuilt: boolean;
  /** Whether an agent waits for an answer */
  isAsked: boolean;
  /** Why work that has passed is not to be merged any more. */
  outdated: string | null;
}

type Stage = Pick<TrailOrder, 'stage' | 'reason'>;

/** Before the merge, an order is as far as its status says. */
const BEFORE_MERGE: Partial<Record<WorkOrderStatus, Stage>> = {
  draft: { stage: 'work', reason: 'This Work Order has not been given out yet.' },
  ready: { stage: 'work', reason: 'An agent can take this Work Order.' },
  claimed: { stage: 'work', reason: 'An agent is working on it.' },
  submitted: { stage: 'work', reason: 'The submitted work waits to be checked.' },
  verifying: { stage: 'work', reason: 'The submitted work is being checked.' },
  pr_open: { stage: 'merge', reason: 'The work has passed its checks. Review and merge it.' },
  needs_input: {
    stage: 'blocked',
    reason: 'The submitted work did not pass its checks. Open the work order to see why.',
  },
  held_freeze: { stage: 'blocked', reason: 'A release freezes its pages, so nobody may start yet.' },
  abandoned: { stage: 'blocked', reason: "The agent's lease ran out. Another one can take it." },
  cancelled: { stage: 'blocked', reason: 'This Work Order was cancelled.' },
};

/** Where an order stands between the work and the verdict, and why. */
export function stageOf(progress: Progress): Stage {
  const { status, live, verdict, isDeployed, isBuilt, isAsked, outdated } = progress;
  if (outdated) return { stage: 'blocked', reason: outdated };
  if (status === 'pr_open' && !isBuilt) {
    return { stage: 'merge', reason: 'Nobody has checked that the work builds. Review and merge it.' };
  }
  if (status === 'needs_input' && isAsked) {
    return { stage: 'blocked', reason: 'The agent has a question for you and waits for the answer.' };
  }
  const early = BEFORE_MERGE[status];
  if (early) return early;
  if (!isDeployed) {
    // Some owners have checked them already, which proves nothing: a host may take minutes to show a change.
    const then = live.length > 0 ? ', then check its pages' : '';
    return {
      stage: 'deployment',
      reason: `The change is merged. Say on which day it reached the live site${then}.`,
    };
  }
  if (live.length === 0) {
    return { stage: 'blocked', reason: 'None of its addresses is a page of the site that could be checked.' };
  }
  const failed = live.filter(({ state }) => state === 'failed');
  if (failed.length > 0) {
    return { stage: 'failed', reason: `The live check failed for ${pathsOf(failed)}.` };
  }
  const pending = live.filter(({ state }) => state === 'pending');
  if (pending.length > 0) {
    return { stage: 'live', reason: `Check that the change is live on ${pathsOf(pending)}.` };
  }
  return afterLive(verdict);
}

function afterLive(verdict: TrailOrder['verdict']): Stage {
  if (!verdict)
    return { stage: 'measuring', reason: 'The search figures after the release are being gathered.' };
  const { isFinal, signedAt, evidenceSource, readyDate } = verdict;
  // One that was signed before all figures were there has to be looked at again.
  if (signedAt && evidenceSource !== 'reevaluated') {
    return { stage: 'signed', reason: 'The verdict is signed off. Nothing is left to do.' };
  }
  if (isFinal)
    return {
      stage: 'review',
      reason: 'Every page is live and the figures are complete. Your verdict is next.',
    };
  const until = readyDate ? ` They are expected to be complete on ${plainDate(readyDate)}.` : '';
  return { stage: 'measuring', reason: `The search figures after the release are being gathered.${until}` };
}

function pathsOf(pages: TrailOrder['live']): string {
  const named = pages.slice(0, 3).map(({ path }) => path);
  return named.join(', ') + (pages.length > 3 ? ` and ${pages.length - 3} more` : '');
}
