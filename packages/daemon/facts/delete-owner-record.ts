import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { recordAgentActivity } from '#engine/storage/workspace/agent-activity.ts';
import { saveDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { deleteLocalProofItem, listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import { deleteSiteDecision, listSiteDecisions } from '#engine/storage/workspace/site-decisions.ts';
import { deleteVerifiedFact, listVerifiedFacts } from '#engine/storage/workspace/verified-facts.ts';
import { listActiveWorkOrdersForSite, type WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type {
  OwnerRecordDeleteResult,
  OwnerRecordKind,
  OwnerRecordReliance,
} from '#shared/daemon-registry/owner-deletes.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainDate } from '#shared/plain-date.ts';
import { digestsOfStored } from '../proof/job-digest.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { factDigest } from './fact-digest.ts';

interface OwnerRecord {
  /** In words, for the confirmation and the activity log. */
  label: string;
  /** What a claim audit calls it when it matches a claim with it. */
  claimKey: string;
  /** What it says, where a file may go on saying so. */
  digest?: string;
}

interface KindOfRecord {
  method: 'facts.delete' | 'proof.delete' | 'facts.deleteDecision';
  noun: string;
  find: (workspace: WorkspaceStore, siteUid: string, id: string) => OwnerRecord | undefined;
  remove: (workspace: WorkspaceStore, id: string) => boolean;
}

const KINDS: Readonly<Record<OwnerRecordKind, KindOfRecord>> = {
  fact: {
    method: 'facts.delete',
    noun: 'verified fact',
    find(workspace, siteUid, id) {
      const fact = listVerifiedFacts(workspace, siteUid).find((each) => each.id === id);
      return (
        fact && {
          label: fact.fact_key.replaceAll(/[_-]+/g, ' ').trim(),
          claimKey: fact.fact_key,
          digest: factDigest(fact.fact_key, fact.value_json),
        }
      );
    },
    remove: deleteVerifiedFact,
  },
  proof: {
    method: 'proof.delete',
    noun: 'proof item',
    find(workspace, siteUid, id) {
      const job = listLocalProofItems(workspace, siteUid).find((each) => each.id === id);
      return (
        job && {
          label: `${job.locality}, ${plainDate(job.job_date) ?? job.job_date}`,
          claimKey: job.id,
          digest: digestsOfStored(job.locality, job.job_date, job.summary).join(' '),
        }
      );
    },
    remove: deleteLocalProofItem,
  },
  decision: {
    method: 'facts.deleteDecision',
    noun: 'decision',
    find(workspace, siteUid, id) {
      const decision = listSiteDecisions(workspace, siteUid).find((each) => each.id === id);
      return decision && { label: decision.title, claimKey: decision.id };
    },
    remove: deleteSiteDecision,
  },
};

const FINISHED: readonly WorkOrderStatus[] = ['merged', 'abandoned'];

/** Deletes one of the owner's records and says so in the activity log. A dry run only tells what relies on it. */
export function deleteOwnerRecord(
  { stores }: Stored,
  kind: OwnerRecordKind,
  { siteUid, id, dryRun = false }: DaemonInput<'facts.delete'>,
): OwnerRecordDeleteResult {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const { method, noun, find, remove } = KINDS[kind];
  const record = find(workspace, siteUid, id);
  if (!record) throw new AppError('not_found', `There is no such ${noun} on this site.`, { siteUid, id });
  const { label, claimKey, digest } = record;
  const result = {
    dryRun,
    record: { kind, id, siteUid, label },
    reliedOnBy: reliances(workspace, siteUid, claimKey, noun),
  };
  if (dryRun) return { ...result, deleted: false, activityId: null };
  const activity = joinWrites(workspace.db, () => {
    remove(workspace, id);
    if (digest) saveDeletedRecords(workspace, siteUid, [digest]);
    return recordAgentActivity(workspace, {
      actorId: 'owner',
      siteUid,
      eventKind: 'owner_act',
      toolName: method,
      summary: `Deleted the ${noun} “${label}” for ${site.name}.`,
      payload: { status: 'ok', method, about: { id } },
    });
  });
  return { ...result, deleted: true, activityId: activity.id };
}

/** The Work Orders under way whose latest audit held a claim against the record. */
function reliances(
  workspace: WorkspaceStore,
  siteUid: string,
  claimKey: string,
  noun: string,
): OwnerRecordReliance[] {
  return listActiveWorkOrdersForSite(workspace, siteUid).flatMap((order) => {
    const findings = safeJsonObject(order.claim_audit_json).findings as ClaimAudit['findings'] | undefined;
    const matched = findings?.find(({ matchedFactKey }) => matchedFactKey === claimKey);
    if (!matched || FINISHED.includes(order.status)) return [];
    const { id, title, status } = order;
    const reason = `Its claim “${matched.extracted.slice(0, 120)}” was checked against this ${noun}.`;
    return [{ kind: 'work_order', id, title, status, reason }];
  });
}
