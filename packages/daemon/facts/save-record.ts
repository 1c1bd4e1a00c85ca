import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { AuAbnLookupResult } from '#shared/daemon-registry/outputs/business-numbers.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { notBuilt } from '#shared/errors/not-built.ts';
import { addProof } from '../proof/add-proof.ts';
import type { Caller } from '../server/caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { validateAbn } from './business-number.ts';
import { saveDecision } from './save-decision.ts';
import { saveFact } from './save-fact.ts';
import { syncFactsFile } from './sync-facts-file.ts';

type Input = DaemonInput<'facts.save'>;
type Saved = DaemonOutput<'facts.save'>;

/** The one call with which an agent records a fact, a job as proof, or a decision. */
export function saveRecord(service: ServiceContext, input: Input, caller: Caller): Saved {
  const { site_uid: siteUid } = requireSite(service.stores.workspace, input);
  switch (input.mode) {
    case 'fact':
      return joinWrites(service.stores.workspace.db, () => saveFactRecord(service, siteUid, input, caller));
    case 'local_proof':
      return {
        mode: 'local_proof',
        item: addProof(service, {
          siteUid,
          locality: input.locality ?? '',
          postcode: input.postcode ?? '',
          serviceSlug: input.serviceSlug ?? '',
          jobDate: input.jobDate ?? '',
          source: input.proofSource ?? 'manual',
          summary: input.summary ?? '',
          assetPath: input.assetPath ?? null,
          reviewExcerpt: input.reviewExcerpt ?? null,
        }),
      };
    case 'decision': {
      const decision = {
        siteUid,
        category: input.category ?? '',
        title: input.title ?? '',
        rationale: input.rationale ?? '',
        status: input.decisionStatus ?? 'active',
      };
      return { mode: 'decision', decision: saveDecision(service, decision, caller, 'facts.save') };
    }
  }
}

function saveFactRecord(service: ServiceContext, siteUid: string, input: Input, caller: Caller): Saved {
  if (input.lookupAbr) throw notBuilt('looking up the Australian Business Register');
  const save = () => {
    if (!input.sourceKind) {
      throw new AppError('invalid_input', 'Say where the fact is from.', { field: 'sourceKind' });
    }
    const fact = {
      siteUid,
      factKey: input.factKey ?? '',
      value: input.value,
      sourceKind: input.sourceKind,
      sourceRef: input.sourceRef ?? null,
      expiresAt: input.expiresAt ?? null,
    };
    return saveFact(service, fact, caller, 'facts.save');
  };
  const sync = () =>
    input.syncSiteFactsFile ? syncFactsFile(service, { siteUid, direction: 'push' }) : null;

  if (input.validateAbn) {
    const abrLookup = checkedNumber(input.value, save);
    const { savedFact: fact } = abrLookup;
    return { mode: 'fact', fact, abrLookup, syncedFile: fact && sync() };
  }
  const fact = save();
  return { mode: 'fact', fact, isExpired: isExpired(fact), syncedFile: sync() };
}

/** Saves the fact only when its value can be a business number. */
function checkedNumber(value: unknown, save: () => VerifiedFactRow): AuAbnLookupResult {
  const text = String(value ?? '');
  const { valid, normalized, formatted, error } = validateAbn(text);
  return {
    abn: normalized,
    formatted: formatted ?? text,
    checksumValid: valid,
    abrQueried: false,
    entityName: null,
    abnStatus: null,
    gstRegistered: null,
    state: null,
    postcode: null,
    savedFact: valid ? save() : null,
    ...(error !== undefined && { note: error }),
  };
}

function isExpired({ expires_at }: VerifiedFactRow): boolean {
  return expires_at !== null && Date.parse(expires_at) <= Date.now();
}
