import type { VisibilityObservationRow } from '#engine/storage/workspace/visibility-observations.ts';
import type { VisibilitySample } from '#shared/daemon-registry/outputs/visibility.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { BoughtBatch } from './bought-batches.ts';

/** A stored answer as it is told, with what is known of the batch that it was bought in. */
export function sampleOf(row: VisibilityObservationRow, batch?: BoughtBatch): VisibilitySample {
  const { matched_entities_json, citations_json, competitors_json, ...sample } = row;
  return {
    ...sample,
    ...(batch && {
      batch_evidence: {
        expected: batch.expected,
        total: batch.total,
        cacheHits: batch.cacheHits,
        languageCode: batch.languageCode,
        forceWebSearch: batch.forceWebSearch,
      },
    }),
    matched_entities: textsIn(matched_entities_json),
    citations: textsIn(citations_json),
    competitors: textsIn(competitors_json),
  };
}

function textsIn(json: string): string[] {
  const list = parseJson(json);
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
}
