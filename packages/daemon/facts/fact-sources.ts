import type { FactSourceKind } from '#engine/storage/workspace/verified-facts.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Caller } from '../caller.ts';
import { ownerActNeeded } from '../server/refusals.ts';

/** How far a fact can be trusted, by where it came from. */
export const FACT_SOURCE_TRUST_RANK: Readonly<Record<FactSourceKind, number>> = {
  site_facts_file: 1,
  owner_confirmed: 2,
  licence_register: 3,
  abr_lookup: 4,
};

/** Refuses a source that the caller can't speak for. */
export function assertMaySay(sourceKind: FactSourceKind, caller: Caller, method: DaemonMethod): void {
  if (sourceKind === 'abr_lookup') {
    throw new AppError(
      'invalid_input',
      "Only the service's own look-up can say that a fact is from the Australian Business Register.",
      { field: 'sourceKind' },
      'Give the source that you have the fact from.',
    );
  }
  if (sourceKind === 'owner_confirmed' && caller.role !== 'owner') {
    throw ownerActNeeded(method, "confirm the fact in the site's settings");
  }
}
