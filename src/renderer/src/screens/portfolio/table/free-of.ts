import type { Provenance } from '#bridge/records/provenance.ts';

/**
 * Where a free figure came from. A site's provenance has the cost of its paid checks, which bought no such figure.
 * `note` has what else there is to say of it, such as whose it is where it isn't the site's own.
 */
export function freeOf(provenance: Provenance | undefined, note?: string): Provenance | undefined {
  return provenance && { ...provenance, paidMicros: 0, ...(note && { note }) };
}
