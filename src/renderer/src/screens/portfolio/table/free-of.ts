import type { Provenance } from '#bridge/records/provenance.ts';

/**
 * Where a free figure came from. A site's provenance has the cost of its paid checks, which bought no such figure.
 * `whose` says whose the figure is, where it isn't the site's own.
 */
export function freeOf(provenance: Provenance | undefined, whose?: string): Provenance | undefined {
  return provenance && { ...provenance, paidMicros: 0, ...(whose && { note: whose }) };
}
