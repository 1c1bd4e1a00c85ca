import { listAgentFacts, saveAgentFacts } from '#engine/storage/workspace/agent-facts.ts';
import {
  type FactSourceKind,
  listVerifiedFacts,
  upsertVerifiedFact,
  type VerifiedFactInput,
} from '#engine/storage/workspace/verified-facts.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import type { DaemonInput, DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { factDigest } from './fact-digest.ts';
import { assertMaySay } from './fact-sources.ts';

/** Saves a fact in place of the one with its key. */
export function saveFact(
  { stores }: Stored,
  { siteUid, value, sourceKind, sourceRef, expiresAt, ...fact }: DaemonInput<'facts.upsert'>,
  caller: Caller,
  method: DaemonMethod,
): VerifiedFactRow {
  const { workspace } = stores;
  requireSite(workspace, { siteUid });
  const factKey = required(fact.factKey, 'factKey');
  if (value === undefined) throw new AppError('invalid_input', 'The fact needs a value.', { field: 'value' });
  assertShortEnough({ factKey, value, sourceRef }, 'The fact');
  assertMaySay(sourceKind, caller, method);
  const saved = {
    siteUid,
    factKey,
    value,
    ...sourceFor(caller, sourceKind, sourceRef?.trim() || null),
    expiresAt: expiresAt ? instant(expiresAt) : null,
  };
  return replaceFact(workspace, saved, caller);
}

/** Nobody has checked what an agent says, and its own work is held against these facts. */
function sourceFor(caller: Caller, sourceKind: FactSourceKind, sourceRef: string | null) {
  if (caller.role === 'owner') return { sourceKind, sourceRef };
  return { sourceKind: 'site_facts_file', sourceRef: sourceRef ?? 'Recorded by an agent' } as const;
}

/** For facts whose source is certain. An agent may correct only what agents have recorded. */
export function replaceFact(
  workspace: WorkspaceStore,
  fact: VerifiedFactInput,
  caller: Caller,
): VerifiedFactRow {
  return joinWrites(workspace.db, () => {
    const { siteUid, factKey } = fact;
    const isOwner = caller.role === 'owner';
    const standing = listVerifiedFacts(workspace, siteUid).find(({ fact_key }) => fact_key === factKey);
    const value = isOwner ? valueTyped(fact.value, standing?.value_json) : fact.value;
    const valueJson = JSON.stringify(value);
    const ofAgents = listAgentFacts(workspace, siteUid, 'recorded');
    if (!isOwner && standing && !isAgentsWord(standing, ofAgents)) {
      // To say again what the facts file says changes nothing, least of all whose word it is.
      if (standing.source_kind === 'site_facts_file' && standing.value_json === valueJson) return standing;
      throw moreTrusted(standing);
    }
    const said = new Set([factDigest(factKey, valueJson)]);
    const ofAgentsNow = isOwner ? ofAgents.difference(said) : ofAgents.union(said);
    saveAgentFacts(workspace, siteUid, 'recorded', ofAgentsNow);
    return upsertVerifiedFact(workspace, { ...fact, value });
  });
}

/**
 * The window shows lists and numbers as they are stored, and sends all that is typed as text. A list that is saved again
 * stays one, also with a price changed in it, and an unchanged number stays a number.
 */
export function valueTyped(typed: unknown, stored: string | undefined): unknown {
  if (typeof typed !== 'string' || stored === undefined) return typed;
  const value = parseJson(typed);
  const isAsStored = typeof value === 'object' ? typed[0] === stored[0] : typed === stored;
  return isAsStored && typeof value !== 'string' ? value : typed;
}

/** What the owner or a register has confirmed is theirs, also if an agent recorded it first. */
function isAgentsWord(fact: VerifiedFactRow, ofAgents: ReadonlySet<string>): boolean {
  return fact.source_kind === 'site_facts_file' && ofAgents.has(factDigest(fact.fact_key, fact.value_json));
}

function moreTrusted({ fact_key: factKey, source_kind: sourceKind }: VerifiedFactRow): AppError {
  return new AppError(
    'conflict',
    'The fact that stands is from a more trusted source, so it was kept.',
    { reason: 'more_trusted_fact', factKey, sourceKind },
    "Use the fact that stands. If it is out of date, ask the owner to change it in the site's settings, or to pull the facts file there.",
  );
}

/** A day counts from its beginning. */
function instant(text: string): string {
  const isInstant = /^\d{4}-\d\d-\d\dT.*(?:Z|[+-]\d\d:\d\d)$/.test(text);
  const time = isInstant || isIsoDate(text) ? Date.parse(text) : Number.NaN;
  if (!Number.isNaN(time)) return isoUtcNow(new Date(time));
  throw new AppError('invalid_input', 'Give the day until which the fact holds, such as 2027-06-30.', {
    field: 'expiresAt',
  });
}
