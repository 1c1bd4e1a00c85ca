import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { addProof } from '../proof/add-proof.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { checkedNumber, lookUpNumber, NUMBER_FACT } from './look-up-number.ts';
import { saveDecision } from './save-decision.ts';
import { saveFact } from './save-fact.ts';
import { syncFactsFile } from './sync-facts-file.ts';

type Input = DaemonInput<'facts.save'>;
type Saved = DaemonOutput<'facts.save'>;

/** The one call with which an agent records a fact, a job as proof, or a decision. */
export function saveRecord(service: ServiceContext, input: Input, caller: Caller): Saved | Promise<Saved> {
  const { site_uid: siteUid } = requireSite(service.stores.workspace, input);
  switch (input.mode) {
    case 'fact':
      if (input.lookupAbr) return saveFromRegister(service, siteUid, input, caller);
      return joinWrites(service.stores.workspace.db, () => saveFactRecord(service, siteUid, input, caller));
    case 'local_proof':
      return {
        mode: 'local_proof',
        item: addProof(
          service,
          {
            siteUid,
            locality: input.locality ?? '',
            postcode: input.postcode ?? '',
            serviceSlug: input.serviceSlug ?? '',
            jobDate: input.jobDate ?? '',
            source: input.proofSource ?? 'manual',
            summary: input.summary ?? '',
            assetPath: input.assetPath ?? null,
            reviewExcerpt: input.reviewExcerpt ?? null,
          },
          caller,
        ),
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

function saveFactRecord({ stores }: Stored, siteUid: string, input: Input, caller: Caller): Saved {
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
    return saveFact({ stores }, fact, caller, 'facts.save');
  };

  if (input.validateAbn) {
    const checked = checkedNumber(String(input.value ?? ''));
    // Only what can be a business number is saved.
    const fact = checked.checksumValid ? save() : null;
    const abrLookup = { ...checked, savedFact: fact };
    return { mode: 'fact', fact, abrLookup, syncedFile: fact && sync({ stores }, siteUid, input, caller) };
  }
  const fact = save();
  return {
    mode: 'fact',
    fact,
    isExpired: isExpired(fact),
    syncedFile: sync({ stores }, siteUid, input, caller),
  };
}

/** The value is the number to look up. What was found is kept even when it can't be written into the file. */
async function saveFromRegister(
  service: ServiceContext,
  siteUid: string,
  input: Input,
  caller: Caller,
): Promise<Saved> {
  const fact = { siteUid, factKey: input.factKey?.trim() || NUMBER_FACT };
  const abrLookup = await lookUpNumber(service, String(input.value ?? ''), fact, caller);
  const { savedFact } = abrLookup;
  return {
    mode: 'fact',
    fact: savedFact,
    abrLookup,
    syncedFile: savedFact && sync(service, siteUid, input, caller),
  };
}

function sync({ stores }: Stored, siteUid: string, { syncSiteFactsFile }: Input, caller: Caller) {
  return syncSiteFactsFile ? syncFactsFile({ stores }, { siteUid, direction: 'push' }, caller) : null;
}

function isExpired({ expires_at }: VerifiedFactRow): boolean {
  return expires_at !== null && Date.parse(expires_at) <= Date.now();
}
