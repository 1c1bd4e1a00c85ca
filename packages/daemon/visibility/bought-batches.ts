import { z } from 'zod';
import { all } from '#engine/storage/query.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import type { DispatchIntentRow } from '#engine/storage/spend/dispatch-intents.ts';
import type { VisibilityCostProof } from '#shared/daemon-registry/outputs/visibility.ts';
import { nonNegativeIntSchema, positiveIntSchema } from '#shared/daemon-registry/primitives.ts';
import { parseJson } from '#shared/parse-json.ts';
import { sumOf } from '#shared/sum.ts';

/**
 * What is known of a whole batch of answers before any arrives. Samples are stored without it, so each paid request of the
 * batch carries it as its context.
 */
export const boughtBatchSchema = z.object({
  batchId: z.string().min(1),
  promptCount: positiveIntSchema,
  /** Samples of each prompt and engine. */
  expected: positiveIntSchema,
  /** Samples of the whole batch. */
  total: positiveIntSchema,
  /** Samples that had been bought before. */
  cacheHits: nonNegativeIntSchema,
  languageCode: z.string().nullable(),
  forceWebSearch: z.boolean().nullable(),
  /** It was made to see what one sample costs. */
  isCostProofRun: z.boolean(),
});
export type BoughtBatch = z.infer<typeof boughtBatchSchema>;

type Request = Pick<DispatchIntentRow, 'namespace' | 'actual_micros' | 'updated_at' | 'context_json'> & {
  /** Samples that the provider took on. */
  accepted: number;
};

/** The batches that were bought for a site, by their ids. */
export function boughtBatches({ db }: DfsStore, siteUid: string): Map<string, BoughtBatch> {
  const requests = all<Pick<Request, 'context_json'>>(
    db,
    `SELECT DISTINCT context_json FROM dfs_dispatch_intents
     WHERE site_uid = :siteUid AND action = 'llm_visibility'`,
    { siteUid },
  );
  return new Map(requests.flatMap(batchOf).map((batch) => [batch.batchId, batch]));
}

/** What one sample cost in the latest batch that was made to find out. Prices are the same for every site. */
export function answerCost({ db }: DfsStore): VisibilityCostProof {
  const requests = all<Request>(
    db,
    `SELECT namespace, actual_micros, updated_at, context_json,
       (SELECT count(*) FROM dfs_intent_entries AS entry
        WHERE entry.intent_id = intent.intent_id AND outcome IN ('fetched', 'submitted')) AS accepted
     FROM dfs_dispatch_intents AS intent
     WHERE action = 'llm_visibility' AND context_json ->> 'isCostProofRun' = 1 AND actual_micros > 0
     ORDER BY created_at DESC, intent_id DESC`,
  ).filter(({ accepted }) => accepted > 0);
  const [latest] = requests.flatMap(batchOf);
  const paid = requests.filter((request) => latest && batchOf(request)[0]?.batchId === latest.batchId);
  const sampleCount = sumOf(paid, ({ accepted }) => accepted);
  const totalMicros = sumOf(paid, ({ actual_micros }) => actual_micros!);
  const has = (namespace: Request['namespace']) => paid.some((request) => request.namespace === namespace);
  return {
    verified: sampleCount > 0,
    verifiedAt:
      paid
        .map(({ updated_at }) => updated_at)
        .sort()
        .at(-1) ?? null,
    engines: (['chatgpt', 'gemini'] as const).filter((engine) => has(`llm_${engine}`)),
    promptCount: latest?.promptCount ?? 0,
    sampleCount,
    // Rounded up, so that no price that follows from it is too low.
    observedUnitMicros: sampleCount > 0 ? Math.ceil(totalMicros / sampleCount) : null,
    totalMicros,
  };
}

function batchOf({ context_json }: Pick<Request, 'context_json'>): BoughtBatch[] {
  const { data } = boughtBatchSchema.safeParse(parseJson(context_json));
  return data ? [data] : [];
}
