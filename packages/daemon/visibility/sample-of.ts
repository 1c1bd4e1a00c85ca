/*
 * Turns a stored row into the sample that callers get: three JSON columns become lists of texts
 * under shorter names, and the other columns pass through unchanged. Details of a batch are added
 * only if the caller found one.
 */
import type { VisibilityObservationRow } from '#engine/storage/workspace/visibility-observations.ts';
import type { VisibilitySample } from '#shared/daemon-registry/outputs/visibility.ts';
import { parseJson } from '#shared/parse-json.ts';
import { textsIn } from '#shared/texts-in.ts';
import type { BoughtBatch } from './bought-batches.ts';

/** A stored answer as it is told, with what is known of the batch that it was bought in. */
export function sampleOf(row: VisibilityObservationRow, batch?: BoughtBatch): VisibilitySample {
  // The raw columns are taken out here so that the spread below doesn't hand them on beside their
  // parsed lists.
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
    matched_entities: textsIn(parseJson(matched_entities_json)),
    citations: textsIn(parseJson(citations_json)),
    competitors: textsIn(parseJson(competitors_json)),
  };
}
