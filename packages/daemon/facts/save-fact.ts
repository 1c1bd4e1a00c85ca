import { saveAgentFact } from '#engine/storage/workspace/agent-facts.ts';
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
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { factDigest } from './fact-digest.ts';
import { assertMaySay, FACT_SOURCE_TRUST_RANK } from './fact-sources.ts';

/** Saves a fact in place of the one with its key. Only the owner may replace a fact from a more trusted source. */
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

/** For facts whose source is certain. */
export function replaceFact(
  workspace: WorkspaceStore,
  fact: VerifiedFactInput,
  caller: Caller,
): VerifiedFactRow {
  const standing = listVerifiedFacts(workspace, fact.siteUid).find(
    ({ fact_key }) => fact_key === fact.factKey,
  );
  if (caller.role === 'owner') return upsertVerifiedFact(workspace, fact);
  if (standing) assertNotMoreTrusted(standing, fact.sourceKind);
  return joinWrites(workspace.db, () => {
    const saved = upsertVerifiedFact(workspace, fact);
    // To say again what stands already makes it nobody else's word.
    if (saved.value_json !== standing?.value_json) {
      saveAgentFact(workspace, fact.siteUid, factDigest(saved.fact_key, saved.value_json));
    }
    return saved;
  });
}

function assertNotMoreTrusted(
  { fact_key: factKey, source_kind }: VerifiedFactRow,
  sourceKind: VerifiedFactRow['source_kind'],
): void {
  // Nothing checks what an agent has from a register, so it never outweighs the owner's word.
  const isOwnersWord = source_kind === 'owner_confirmed';
  if (!isOwnersWord && FACT_SOURCE_TRUST_RANK[source_kind] <= FACT_SOURCE_TRUST_RANK[sourceKind]) return;
  throw new AppError(
    'conflict',
    'The fact that stands is from a more trusted source, so it was kept.',
    { reason: 'more_trusted_fact', factKey, sourceKind: source_kind },
    "Use the fact that stands, or ask the owner to change it in the site's settings.",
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
