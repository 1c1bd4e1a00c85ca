import { all } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { RankingCounts } from '#shared/history/history-signals.ts';
import type { Period } from '#shared/history/periods.ts';

/** What was looked up of a site's ranks in some days, kind by kind. */
export function rankingCounts(
  { db }: WorkspaceStore,
  siteUid: string,
  { startDate, endDate }: Period,
): RankingCounts[] {
  return all(
    db,
    `SELECT kind, max(observed_date) AS latestDate,
       count(*) AS checks, count(rank_pos) AS ranked, min(rank_pos) AS bestPosition,
       count(aio_present) AS aioChecked, sum(aio_present) AS aioPresent,
       sum(aio_cited) AS aioCited, count(aio_cited) AS aioAssessed
     FROM rank_observations
     WHERE site_uid = :siteUid AND kind IN ('serp_google', 'serp_bing', 'local_pack', 'maps_pin')
       AND observed_date BETWEEN :startDate AND :endDate
     GROUP BY kind`,
    { siteUid, startDate, endDate },
  );
}
