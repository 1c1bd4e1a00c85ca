import type { Provenance } from '#bridge/records/provenance.ts';

/** Where a free figure came from. A site's provenance has the cost of its paid checks, which bought no such figure. */
export function freeOf(provenance: Provenance | undefined): Provenance | undefined {
  return provenance && { ...provenance, paidMicros: 0 };
}
