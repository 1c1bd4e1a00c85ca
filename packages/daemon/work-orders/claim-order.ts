import { listProfiles } from '#engine/storage/control/agent-profiles.ts';
import { getSiteVerification } from '#engine/storage/control/site-verification.ts';
import { listWorkOrderEvents } from '#engine/storage/control/work-order-events.ts';
import { deleteInboxDecision, listInboxDecisions } from '#engine/storage/workspace/inbox-decisions.ts';
import { releaseWorkOrderClaim } from '#engine/storage/workspace/work-order-claims.ts';
import { forgetPullRequest, updateWorkOrderStatus } from '#engine/storage/workspace/work-order-progress.ts';
import type { WorkOrderRow, WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { actorOf, type Caller } from '../caller.ts';
import { GitFailure } from '../repositories/git-failure.ts';
import { codeOf } from '../repositories/note-code.ts';
import { openRepository } from '../repositories/open-repository.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import {
  endLapsedLeases,
  endLease,
  type LeaseBase,
  type LeaseHolder,
  renewLease,
  takeLease,
} from './lease.ts';
import { logEvent } from './log-event.ts';
import { assertMayWorkOn } from './may-work-on.ts';
import { baseOfWork } from './repository/base-branch.ts';
import { requireOrder } from './require-order.ts';
import { stopSubmission } from './submission/stop-submission.ts';

type Input = DaemonInput<'workOrders.claim'>;
type Answer = DaemonOutput<'workOrders.claim'>;

const UNKNOWN_BASE: LeaseBase = { ref: null, commit: null };

/**
 * In these an agent that has gone would hold up an order for good, or nobody could change work that has passed, so the
 * owner can take it back.
 */
const STUCK: readonly WorkOrderStatus[] = ['submitted', 'verifying', 'needs_input', 'pr_open'];

/** Gives an order to whoever asks, for more hours, or back to everybody. */
export function claimOrder(service: ServiceContext, input: Input, caller: Caller): Answer | Promise<Answer> {
  if (input.action !== 'claim') return carryOut(service, input, caller);
  // Git comes first: nobody else can get the order between the look at who has it and the new lease.
  return baseToClaim(service, input).then((base) => carryOut(service, input, caller, base));
}

function carryOut(service: ServiceContext, input: Input, caller: Caller, base = UNKNOWN_BASE): Answer {
  const { stores } = service;
  const { id, action, leaseHours } = input;
  const { order } = requireOrder(stores.workspace, id);
  assertMayWorkOn(stores, order, caller);
  const holder = holderFor(service, input, caller);
  switch (action) {
    case 'claim': {
      // Whoever comes after the hours of another's lease gets the order, and needn't wait for the next sweep.
      endLapsedLeases(stores);
      // The lease and its event are kept together.
      const workOrder = joinWrites(stores.control.db, () => {
        const leased = takeLease(stores, id, holder, base, leaseHours);
        const lease = { holder: holder.name, until: leased.lease_expires_at };
        logEvent(stores, order, actorOf(caller), 'lease', lease);
        return leased;
      });
      service.mirrors.keepUp();
      return { workOrder, action };
    }
    case 'renew':
      return { workOrder: renewLease(stores, id, holder, leaseHours), action };
    case 'release': {
      const log = () => {
        // Should the service have ended just before the order's own change was kept, it is released again.
        const isLogged = listWorkOrderEvents(stores.control, id).at(-1)?.kind === 'release';
        if (!isLogged) logEvent(stores, order, actorOf(caller), 'release');
      };
      const workOrder =
        caller.role === 'owner' ? takeBack(service, id, log) : handIn(stores, id, holder, log);
      return { workOrder, action };
    }
  }
}

/** What can't be read is told once there is work to look at. */
async function baseToClaim({ stores }: Stored, { id }: Input): Promise<LeaseBase> {
  const { site } = requireOrder(stores.workspace, id);
  const code = await codeOf(stores, site);
  if (!code) return UNKNOWN_BASE;
  try {
    using repository = await openRepository(code);
    return await baseOfWork(repository.place, getSiteVerification(stores.control, site.site_uid));
  } catch (error) {
    if (error instanceof GitFailure) return UNKNOWN_BASE;
    throw error;
  }
}

/**
 * An agent is who its token says, and goes by the token's name, which no other ever has. The owner may work on an order
 * too, or lease it to an agent.
 */
function holderFor({ stores }: Stored, { agentId }: Input, caller: Caller): LeaseHolder {
  const tokens = listProfiles(stores.control);
  if (caller.role !== 'owner') {
    const { profileId } = caller;
    const name = tokens.find(({ profile_id }) => profile_id === profileId)?.name ?? caller.name;
    return { name, tokenId: profileId };
  }
  const named = agentId?.trim() || 'owner';
  const token = tokens.find(({ profile_id, name }) => profile_id === named || name === named);
  return { name: token?.name ?? named, tokenId: token?.profile_id ?? null };
}

function handIn(
  stores: ServiceContext['stores'],
  id: string,
  { name }: LeaseHolder,
  log: () => void,
): WorkOrderRow {
  return endLease(stores, id, () => release(stores.workspace, id, name), log);
}

/** The owner takes an order back from whoever has it. A check that still runs for it is stopped. */
function takeBack(service: ServiceContext, id: string, log: () => void): WorkOrderRow {
  const { stores } = service;
  const { order } = requireOrder(stores.workspace, id);
  const giveBack = () => {
    // What the owner decided in the Inbox was about the work so far.
    const decision = listInboxDecisions(stores.workspace).get(`wo:${id}`);
    if (decision) deleteInboxDecision(stores.workspace, decision);
    if (STUCK.includes(order.status)) updateWorkOrderStatus(stores.workspace, id, { status: 'claimed' });
    return release(stores.workspace, id);
  };
  const workOrder = endLease(stores, id, giveBack, log);
  stopSubmission(service, id);
  return workOrder;
}

function release(workspace: WorkspaceStore, id: string, agentId?: string): WorkOrderRow {
  // Its pull request holds nothing of what is done from now on, and may be merged already.
  forgetPullRequest(workspace, id);
  return releaseWorkOrderClaim(workspace, id, agentId);
}
