/** DataForSEO's figures for one keyword in one market, as they are stored. */
export interface KeywordMetricRow {
  keyword_norm: string;
  location_code: number;
  language_code: string;
  search_volume: number | null;
  keyword_difficulty: number | null;
  cpc: number | null;
  main_intent: string | null;
  no_data: 0 | 1;
  source_cache_key: string | null;
  updated_at: string;
  expires_at: string;
}

const AUSTRALIA = 2036;

/** Figures are sold of whole countries alone, whose codes lie here. A place within one is taken to be in Australia. */
export function countryToBuyOf(locationCode: number): number {
  return locationCode >= 2_000 && locationCode < 3_000 ? locationCode : AUSTRALIA;
}

export interface KeywordMarket {
  locationCode: number;
  languageCode?: string;
}

/** The newest figures of each keyword in exactly one market: one city's are never read as another's. */
export function selectKeywordMetricsForLocation(
  rows: Iterable<KeywordMetricRow>,
  { locationCode, languageCode = 'en' }: KeywordMarket,
): Map<string, KeywordMetricRow> {
  const location = Math.round(locationCode);
  const newest = new Map<string, KeywordMetricRow>();
  for (const row of rows) {
    if (row.location_code !== location || row.language_code !== languageCode) continue;
    const chosen = newest.get(row.keyword_norm);
    if (!chosen || row.updated_at >= chosen.updated_at) newest.set(row.keyword_norm, row);
  }
  return newest;
}
