/*
 * Describes where a rank reading came from; without an observation, date and cost are null, not
 * zero.
 */
import type { Provenance } from '#bridge/records/provenance.ts';
import type { RankObservationRecord } from '#shared/daemon-registry/outputs/tracked-queries.ts';

export function rankProvenance(kind: string, seen: RankObservationRecord | undefined): Provenance {
  return {
    source: `rank_observations (${kind})`,
    observedAt: seen?.observed_at ?? null,
    paidMicros: seen?.cost_micros ?? null,
  };
}
