import { listVerifiedFacts, upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { AuAbnLookupResult } from '#shared/daemon-registry/outputs/business-numbers.ts';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Caller } from '../caller.ts';
import { SECRETS } from '../secrets/workspace-secrets.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { askRegister } from '../sources/abr/ask-register.ts';
import { replaceFact } from './save-fact.ts';
import { validateAbn } from './validate-abn.ts';

/** Where a number that was looked up is kept. Work Orders and the facts file know it by this name. */
export const NUMBER_FACT = 'business_reg';

/** A fact that the register can prove: whose, and under which key. */
export interface NumberFact {
  siteUid: string;
  factKey: string;
}

/** What a number's check digits tell, and nobody else was asked. */
export function checkedNumber(text: string): AuAbnLookupResult {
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
    savedFact: null,
    ...(error !== undefined && { note: error }),
  };
}

/**
 * Looks a number up in the register, and saves it as a fact when it is one that a business trades under. That vouches for
 * a number that the owner chose, never for an agent's choice.
 */
export async function lookUpNumber(
  service: ServiceContext,
  text: string,
  fact: NumberFact | null,
  caller: Caller,
): Promise<AuAbnLookupResult> {
  const checked = checkedNumber(text);
  if (!checked.checksumValid) return checked;
  const guid = await service.secrets.read(SECRETS.abnLookup);
  if (guid === null) {
    const note =
      'Only the check digits were checked: no GUID for the Australian Business Register is saved in Settings.';
    return { ...checked, note };
  }
  const entry = await askRegister(service.http, guid, checked.abn);
  if (!entry) {
    return { ...checked, abrQueried: true, note: 'The Australian Business Register has no such number.' };
  }
  const { entityName, status, ...about } = entry;
  const found = { ...checked, ...about, abrQueried: true, entityName: entityName || null, abnStatus: status };
  if (status !== 'Active') {
    const outcome =
      fact && expireNumber(service, found, fact)
        ? ', so the fact that names it no longer counts as verified'
        : fact && ', so it was not saved as verified';
    return { ...found, note: `This ABN is ${status.toLowerCase()} in the register${outcome ?? ''}.` };
  }
  return { ...found, savedFact: fact && saveNumber(service, found, fact, caller) };
}

/** Ends what the register itself had confirmed earlier. Answers whether there was such a fact. */
function expireNumber(
  { stores }: Stored,
  { formatted }: AuAbnLookupResult,
  { siteUid, factKey }: NumberFact,
): boolean {
  const { workspace } = stores;
  const fact = listVerifiedFacts(workspace, siteUid).find(({ fact_key }) => fact_key === factKey);
  if (fact?.source_kind !== 'abr_lookup' || fact.value_json !== JSON.stringify(formatted)) return false;
  upsertVerifiedFact(workspace, {
    siteUid,
    factKey,
    value: formatted,
    sourceKind: fact.source_kind,
    sourceRef: fact.source_ref,
    verifiedAt: fact.verified_at,
    expiresAt: isoUtcNow(),
  });
  return true;
}

function saveNumber(
  { stores }: Stored,
  { formatted, entityName }: AuAbnLookupResult,
  fact: NumberFact,
  caller: Caller,
): VerifiedFactRow {
  const register = 'Australian Business Register';
  // It may have been removed while the register was asked.
  requireSite(stores.workspace, fact);
  const found = {
    ...fact,
    value: formatted,
    sourceRef: entityName ? `${register}: ${entityName}` : register,
    expiresAt: null,
  };
  const standing = standingNumber(stores.workspace, fact, formatted);
  const isChosen = caller.role === 'owner' || (standing && standing.source_kind !== 'site_facts_file');
  if (isChosen) return upsertVerifiedFact(stores.workspace, { ...found, sourceKind: 'abr_lookup' });
  // The register tells whose a number is, not whether it is this business's.
  const value = standing ? JSON.parse(standing.value_json) : formatted;
  return replaceFact(stores.workspace, { ...found, value, sourceKind: 'site_facts_file' }, caller);
}

/** The fact that stands, when it names the same number. */
function standingNumber(
  workspace: WorkspaceStore,
  { siteUid, factKey }: NumberFact,
  number: string,
): VerifiedFactRow | undefined {
  return listVerifiedFacts(workspace, siteUid).find(({ fact_key, value_json }) => {
    return fact_key === factKey && validateAbn(String(JSON.parse(value_json))).formatted === number;
  });
}
