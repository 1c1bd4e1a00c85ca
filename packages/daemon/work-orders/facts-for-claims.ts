import { listAgentFacts } from '#engine/storage/workspace/agent-facts.ts';
import { listVerifiedFacts } from '#engine/storage/workspace/verified-facts.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import { factDigest } from '../facts/fact-digest.ts';

/** A site's facts by their keys. */
export type FactValues = Record<string, unknown>;

/** The site's facts that hold today. */
export function standingFacts(workspace: WorkspaceStore, siteUid: string): VerifiedFactRow[] {
  const now = isoUtcNow();
  return listVerifiedFacts(workspace, siteUid).filter(
    ({ expires_at }) => expires_at === null || expires_at > now,
  );
}

/**
 * The facts that the claims of a new order's change may rest on. An agent could first record a fact and then do the
 * work that claims it, or order that too. So what agents recorded never counts, and for their own orders nothing does
 * but what the owner or a register stands for.
 */
export function factsForClaims(workspace: WorkspaceStore, siteUid: string, caller: Caller): FactValues {
  const ofAgents = listAgentFacts(workspace, siteUid, 'recorded');
  const mayCount = (fact: VerifiedFactRow) =>
    caller.role === 'owner' && !ofAgents.has(factDigest(fact.fact_key, fact.value_json));
  return valuesOf(standingFacts(workspace, siteUid).filter((fact) => isVouchedFor(fact) || mayCount(fact)));
}

/** Whatever an agent records, and whatever stands in a repository that agents write to, has the lowest source. */
export function isVouchedFor({ source_kind }: VerifiedFactRow): boolean {
  return source_kind !== 'site_facts_file';
}

export function valuesOf(facts: VerifiedFactRow[]): FactValues {
  return Object.fromEntries(facts.map(({ fact_key, value_json }) => [fact_key, JSON.parse(value_json)]));
}
