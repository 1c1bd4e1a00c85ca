import { all, get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { AnswersSeen } from '#shared/reports/pitch/pitch-facts.ts';

export interface SearchResult {
  query: string;
  /** Null when the site isn't among the first ten websites. */
  rank: number | null;
  /** Null when nobody looked for an AI Overview. */
  hasOverview: boolean | null;
  /** Null when there is none, or none that could be read. */
  isCited: boolean | null;
}

/** What was found last for each search, as far as that was on a day or later. */
export function searchResults({ db }: WorkspaceStore, siteUid: string, since: string): SearchResult[] {
  const rows = all<{ query: string; rank: number | null; present: 0 | 1 | null; cited: 0 | 1 | null }>(
    db,
    `SELECT query_text AS query, rank_pos AS rank, aio_present AS present, aio_cited AS cited
     FROM rank_observations WHERE observed_date >= :since AND id IN (
       SELECT max(id) FROM rank_observations WHERE site_uid = :siteUid AND kind = 'serp_google' GROUP BY query_text
     ) ORDER BY id`,
    { siteUid, since },
  );
  const known = (flag: 0 | 1 | null) => (flag === null ? null : flag === 1);
  return rows.map(({ query, rank, present, cited }) => ({
    query,
    rank,
    hasOverview: known(present),
    isCited: known(cited),
  }));
}

/** The AI Overviews of the latest searches, without those that were made for an earlier audit. */
export function latestOverviews(workspace: WorkspaceStore, siteUid: string): AnswersSeen {
  const { day } = get<{ day: string | null }>(
    workspace.db,
    `SELECT max(observed_date) AS day FROM rank_observations
     WHERE site_uid = :siteUid AND kind = 'serp_google' AND aio_present IS NOT NULL`,
    { siteUid },
  )!;
  // Some may have been bought the day before.
  return countOverviews(day === null ? [] : searchResults(workspace, siteUid, addDays(day, -1)));
}

/** How many AI Overviews there were and how many cite the site; null where nobody can tell. */
export function countOverviews(results: readonly SearchResult[]): AnswersSeen {
  const looked = results.filter(({ hasOverview }) => hasOverview !== null);
  const cited = looked.filter(({ isCited }) => isCited).length;
  // One that couldn't be read may cite the site.
  const isUnsure = cited === 0 && looked.some(({ hasOverview, isCited }) => hasOverview && isCited === null);
  return {
    checked: looked.length,
    present: looked.length === 0 ? null : looked.filter(({ hasOverview }) => hasOverview).length,
    cited: looked.length === 0 || isUnsure ? null : cited,
  };
}
