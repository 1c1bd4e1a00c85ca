/*
 * Finds paid requests whose answers were submitted but not yet stored, and gives each the same
 * shape as a summary of answers that have arrived. The query does the selecting and grouping, and
 * the mapping fills in what can't be known yet.
 */
import { all } from '#engine/storage/query.ts';
import type { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import type { VisibilityPromptSummary } from '#shared/daemon-registry/outputs/visibility.ts';

type Awaited = Pick<VisibilityPromptSummary, 'batchId' | 'prompt' | 'engine' | 'locationCode'>;

/** The answers that a site has bought and not got yet: a summary for each prompt and engine, the latest first. */
export function awaitedAnswers(
  { db }: DfsStore,
  siteUid: string,
  engine?: string,
): VisibilityPromptSummary[] {
  // Samples of one prompt, engine and place in a batch become one row: five samples still give one
  // summary. Without an engine the parameter is null, which turns that filter off.
  const awaited = all<Awaited>(
    db,
    `SELECT intent.context_json ->> 'batchId' AS batchId, entry.context_json ->> 'prompt' AS prompt,
       entry.context_json ->> 'engine' AS engine, entry.context_json ->> 'locationCode' AS locationCode
     FROM dfs_dispatch_intents AS intent JOIN dfs_intent_entries AS entry USING (intent_id)
     WHERE intent.site_uid = :siteUid AND intent.action = 'llm_visibility' AND entry.outcome = 'submitted'
       AND entry.materialised_at IS NULL AND entry.context_json ->> 'prompt' IS NOT NULL
       AND (:engine IS NULL OR entry.context_json ->> 'engine' = :engine)
     GROUP BY batchId, prompt, engine, locationCode
     ORDER BY max(intent.created_at) DESC, prompt, engine`,
    { siteUid, engine: engine ?? null },
  );
  // With no runs there is nothing to divide by, so the rates are null and not 0.
  return awaited.map((asked) => ({
    siteUid,
    ...asked,
    mentionedCount: 0,
    citedCount: 0,
    totalRuns: 0,
    mentionRate: null,
    citationRate: null,
    confidenceLabel: null,
    matchedEntities: [],
    topCompetitors: [],
    citations: [],
    answerBlobSha256s: [],
    latestObservedAt: null,
  }));
}
