import { all } from '#engine/storage/query.ts';
import { type RankObservationRow, searchKey } from '#engine/storage/workspace/rank-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { pageKey } from '#shared/page-address.ts';

/** One of the three best other results of a search. */
export interface ShortlistResult {
  domain: string;
  /** Null when only the domain was recorded. */
  url: string | null;
  position: number | null;
}

export interface Shortlist {
  observedAt: string;
  results: ShortlistResult[];
}

/** One search at one place, with its two latest shortlists. */
export interface RivalSearch {
  kind: RankObservationRow['kind'];
  query: string;
  location: string;
  current: Shortlist;
  previous: Shortlist | null;
}

export interface SavedShortlists {
  searches: RivalSearch[];
  checks: number;
  /** There are older ones, which were left out. */
  isLimited: boolean;
}

/** Two weeks of several map grids, each pin a search of its own. */
const MOST_CHECKS = 2_000;
const KINDS: RankObservationRow['kind'][] = ['serp_google', 'serp_bing', 'local_pack', 'maps_pin'];

type Row = Pick<
  RankObservationRow,
  'kind' | 'query_text' | 'location_label' | 'location_coordinate' | 'observed_at' | 'top3_competitors_json'
>;

/** Who stood beside a site in its latest searches: searches first, then maps, the newest of a kind first. */
export function savedShortlists({ db }: WorkspaceStore, siteUid: string): SavedShortlists {
  const rows = all<Row>(
    db,
    // An answer that was bought before, also one for another site, counts once and from when it was given.
    `SELECT DISTINCT kind, query_text, location_label, location_coordinate, top3_competitors_json,
       ifnull(data_observed_at, observed_at) AS observed_at
     FROM rank_observations
     WHERE site_uid = :siteUid AND (reused_from_cache IS NOT 1 OR data_observed_at IS NOT NULL)
     ORDER BY 6 DESC, id DESC LIMIT :limit`,
    { siteUid, limit: MOST_CHECKS + 1 },
  );
  // An answer that was bought before may have been asked for again with other capitals.
  const answers = Map.groupBy(rows.slice(0, MOST_CHECKS), (row) => `${searchKey(row)} ${row.observed_at}`);
  const checks = [...answers.values()].map(([latest]) => latest!);
  const ofSearches = Map.groupBy(checks, searchKey);
  const searches = [...ofSearches.values()].map(([current, previous]) => ({
    kind: current!.kind,
    query: current!.query_text,
    location: current!.location_label,
    current: shortlist(current!),
    previous: previous ? shortlist(previous) : null,
  }));
  searches.sort((a, b) => KINDS.indexOf(a.kind) - KINDS.indexOf(b.kind));
  return { searches, checks: checks.length, isLimited: rows.length > MOST_CHECKS };
}

export function keyOfResult({ domain, url }: ShortlistResult): string {
  return url === null ? `${domain}/` : pageKey(url);
}

function shortlist({ observed_at: observedAt, top3_competitors_json: json }: Row): Shortlist {
  const items: unknown = JSON.parse(json);
  return { observedAt, results: Array.isArray(items) ? items.flatMap(resultOf) : [] };
}

function resultOf(item: unknown): ShortlistResult[] {
  if (typeof item !== 'object' || item === null) return [];
  const { url, domain, position, rank_group, rank, rank_absolute } = item as Record<string, unknown>;
  const address = typeof url === 'string' && /^https?:$/.test(URL.parse(url)?.protocol ?? '') ? url : null;
  const host = normalizeDomain(address ?? (typeof domain === 'string' ? domain : null));
  // A provider's "position" can also be the side of the page.
  const place = [position, rank_group, rank, rank_absolute].find((value) => Number.isSafeInteger(value));
  const isHost = host.length <= 253 && URL.parse(`https://${host}/`)?.hostname === host;
  if (!isHost) return [];
  return [{ domain: host, url: address, position: typeof place === 'number' && place > 0 ? place : null }];
}
