import { z } from 'zod';
import { upsertKeywordMetric } from '#engine/storage/spend/keyword-metrics.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { Stored } from '../../service-context.ts';
import type { BoughtResult } from './store-results.ts';
import type { KeywordsContext } from './task-contexts.ts';

const figure = z.number().nullish().catch(null);

const rowForm = z.object({
  keyword: z.string(),
  keyword_info: z.object({ search_volume: figure, cpc: figure }).nullish().catch(null),
  keyword_properties: z.object({ keyword_difficulty: figure }).nullish().catch(null),
  search_intent_info: z.object({ main_intent: z.string().nullish() }).nullish().catch(null),
});

const answerForm = z.array(z.object({ items: z.array(z.unknown()).nullish() }));

/** How often each keyword is searched for. One that the provider leaves out is one that it knows nothing of. */
export function storeKeywords(
  { stores }: Stored,
  { site, cacheKey, context, result, collectedAt }: BoughtResult<KeywordsContext>,
): number {
  const { dfs } = stores;
  const { keywords, locationCode, languageCode } = context;
  const answer = answerForm.safeParse(result);
  if (!answer.success) return 0;
  const rows = (answer.data[0]?.items ?? []).flatMap((row) => rowForm.safeParse(row).data ?? []);
  const known = new Map(rows.map((row) => [normalizeKeyword(row.keyword), row]));
  joinWrites(dfs.db, () => {
    for (const keyword of keywords) {
      const row = known.get(normalizeKeyword(keyword));
      const volume = row?.keyword_info?.search_volume;
      upsertKeywordMetric(dfs, {
        keyword,
        locationCode,
        languageCode,
        searchVolume: volume == null ? null : Math.round(volume),
        keywordDifficulty: row?.keyword_properties?.keyword_difficulty ?? null,
        cpc: row?.keyword_info?.cpc ?? null,
        mainIntent: row?.search_intent_info?.main_intent ?? null,
        noData: row === undefined,
        sourceCacheKey: cacheKey,
        siteUid: site.site_uid,
        updatedAt: collectedAt,
      });
    }
  });
  return keywords.length;
}
