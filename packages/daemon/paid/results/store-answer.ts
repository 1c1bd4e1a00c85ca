import { z } from 'zod';
import { get } from '#engine/storage/query.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import { saveEvidence } from '../../evidence/save-evidence.ts';
import type { Stored } from '../../service-context.ts';
import { ownAddresses } from '../../sites/own-hosts.ts';
import { assessAnswer } from '../../visibility/assess-answer.ts';
import { boughtBatchSchema } from '../../visibility/bought-batches.ts';
import { instantIn } from './result-page.ts';
import type { BoughtResult } from './store-results.ts';
import type { AnswerContext } from './task-contexts.ts';

const text = z.string().nullish().catch(null);

/** Only its sources are what an answer cites; it has looked at more than that. */
const answerForm = z.object({
  datetime: text,
  markdown: text,
  sources: z
    .array(z.object({ url: text }))
    .nullish()
    .catch(null),
  brand_entities: z
    .array(z.object({ title: text }))
    .nullish()
    .catch(null),
});

/** One answer of an AI assistant: whether it names the business, and what it cites. */
export async function storeAnswer(
  { stores }: Stored,
  { site, entry, taskId, context, requestContext, result, collectedAt }: BoughtResult<AnswerContext>,
): Promise<number> {
  const { workspace, layout } = stores;
  const { prompt, engine, locationCode } = context;
  const { batchId } = boughtBatchSchema.parse(requestContext);
  const answer = answerForm.safeParse(Array.isArray(result) ? result[0] : null).data;
  const markdown = answer?.markdown ?? '';
  const citations = answer?.sources ? answer.sources.flatMap(({ url }) => url ?? []) : null;
  const named = (answer?.brand_entities ?? []).flatMap(({ title }) => title ?? []);
  const cited = citations?.some(ownAddresses(stores, site)) ?? null;
  const assessed = assessAnswer(workspace, site, { text: markdown, cited, named });
  const answerBlobSha256 = markdown === '' ? null : await saveEvidence(layout, markdown);
  const id = `vis_${entry.intent_id}_${entry.entry_index}`;
  if (get(workspace.db, 'SELECT 1 FROM visibility_observations WHERE id = :id', { id })) return 0;
  insertVisibilityObservation(workspace, {
    ...assessed,
    id,
    batchId,
    engine,
    prompt,
    locationCode,
    taskId,
    answerBlobSha256,
    siteUid: site.site_uid,
    source: 'dfs_llm_scraper',
    sampleIndex: entry.sample_index,
    citations: citations ?? [],
    observedAt: (answer && instantIn(answer)) ?? collectedAt,
  });
  return 1;
}
