/*
 * Stores keyword figures per market, a market being a location code plus a language code, and
 * records separately which sites asked for a keyword. upsertKeywordMetric writes the figures under
 * the normalized keyword and hands the same spelling to tagKeywords, so both tables meet on one
 * key. getKeywordMetricsForSite reads the whole market's figures and the site's own tags, and
 * leaves combining them to the caller.
 */
import { expiryAfter } from '#dfs/expiry.ts';
import { type KeywordMetricRow, selectKeywordMetricsForLocation } from '#dfs/keyword-metrics.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, flag, run } from '../query.ts';
import { joinWrites, writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';

export interface KeywordMetric
  extends Optional<{
    languageCode: string;
    sourceCacheKey: string | null;
    /** The site that asked; the figures themselves serve every site of the market. */
    siteUid: string | null;
    updatedAt: string;
    /**
     * Counted from updatedAt rather than from the moment of writing; 60 when left out.
     */
    ttlDays: number;
  }> {
  keyword: string;
  locationCode: number;
  searchVolume: number | null;
  keywordDifficulty: number | null;
  cpc: number | null;
  mainIntent: string | null;
  /** The provider knows nothing of the keyword, whatever the figures say. */
  noData: boolean;
}

export interface SiteKeywordMetrics {
  /** Every keyword of the market, whoever asked for it, expired figures included. */
  byKeyword: Map<string, KeywordMetricRow>;
  taggedKeywords: Set<string>;
}

export function upsertKeywordMetric(spend: DfsStore, metric: KeywordMetric): void {
  const { locationCode, languageCode = 'en', noData, siteUid, ttlDays = 60 } = metric;
  // Figures taken earlier keep their age: taken 20 days ago, with the default 60 days, they expire
  // in 40. An empty updatedAt counts as missing, so the present is used.
  const taken = metric.updatedAt ? new Date(metric.updatedAt) : new Date();
  const updatedAt = isoUtcNow(taken);
  const market = { keyword: normalizeKeyword(metric.keyword), locationCode, languageCode };
  joinWrites(spend.db, () => {
    // With noData set, the volume, difficulty, cpc and intent are stored as null even where the
    // metric carries them, so a row can't say both.
    run(
      spend.db,
      `INSERT OR REPLACE INTO dfs_keyword_metrics
         (keyword_norm, location_code, language_code, search_volume, keyword_difficulty, cpc, main_intent,
          no_data, source_cache_key, updated_at, expires_at)
       VALUES (:keyword, :locationCode, :languageCode, :searchVolume, :keywordDifficulty, :cpc, :mainIntent,
          :noData, :sourceCacheKey, :updatedAt, :expiresAt)`,
      {
        ...market,
        searchVolume: noData ? null : metric.searchVolume,
        keywordDifficulty: noData ? null : metric.keywordDifficulty,
        cpc: noData ? null : metric.cpc,
        mainIntent: noData ? null : metric.mainIntent,
        noData: flag(noData),
        sourceCacheKey: metric.sourceCacheKey ?? null,
        updatedAt,
        expiresAt: expiryAfter(taken, ttlDays),
      },
    );
    // The tag bears the time of the figures, not of the write. A null or empty siteUid stores the
    // figures without a tag.
    if (siteUid) tagKeywords(spend, siteUid, [market.keyword], market, updatedAt);
  });
}

/** Notes that a site asked for keywords, whose figures then stay as long as it does. */
export function tagKeywords(
  spend: DfsStore,
  siteUid: string,
  keywords: readonly string[],
  { locationCode, languageCode }: { locationCode: number; languageCode: string },
  taggedAt = isoUtcNow(),
): void {
  // Keywords are stored just as given, so callers must normalize them first; otherwise a tag
  // wouldn't match the keyword_norm of its figures.
  writeTx(spend.db, () => {
    for (const keyword of keywords) {
      run(
        spend.db,
        `INSERT OR REPLACE INTO dfs_keyword_sites (keyword_norm, location_code, language_code, site_uid, tagged_at)
         VALUES (:keyword, :locationCode, :languageCode, :siteUid, :taggedAt)`,
        { keyword, locationCode, languageCode, siteUid, taggedAt },
      );
    }
  });
}

export function getKeywordMetricsForSite(
  spend: DfsStore,
  siteUid: string,
  locationCode: number,
  languageCode = 'en',
): SiteKeywordMetrics {
  const market = { locationCode: Math.round(locationCode), languageCode };
  const metrics = all<KeywordMetricRow>(
    spend.db,
    'SELECT * FROM dfs_keyword_metrics WHERE location_code = :locationCode AND language_code = :languageCode',
    market,
  );
  const tagged = all<{ keyword_norm: string }>(
    spend.db,
    `SELECT keyword_norm FROM dfs_keyword_sites
     WHERE site_uid = :siteUid AND location_code = :locationCode AND language_code = :languageCode`,
    { siteUid, ...market },
  );
  return {
    byKeyword: selectKeywordMetricsForLocation(metrics, market),
    taggedKeywords: new Set(tagged.map((row) => row.keyword_norm)),
  };
}
