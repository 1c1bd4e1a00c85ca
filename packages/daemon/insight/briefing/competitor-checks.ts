/*
 * Compares the latest successful look at a competitor's page within a period with the look before
 * it, in one query over the stored page observations. Looks are numbered per page from the newest
 * back, so 1 is the latest and 2 the one it is held against.
 */
import { get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { Period } from '#shared/history/periods.ts';

/** How many competitors' pages were looked at in some UTC days, and how many of them differ from the time before. */
export function competitorChecks(
  { db }: WorkspaceStore,
  siteUid: string,
  { startDate, endDate }: Period,
): WeeklySite['competitors'] {
  // The start date bounds just the latest look; the one before may be older than the period. With
  // endDate 2026-12-04, observed_at must sort before 2026-12-05, which keeps the whole of the 4th.
  // IS NOT takes two nulls as equal, so a title missing both times is no change.
  const counted = get<Omit<WeeklySite['competitors'], 'limited'>>(
    db,
    `WITH
       looks AS (
         SELECT *, row_number() OVER (PARTITION BY page_url ORDER BY observed_at DESC) AS age
         FROM page_content_hashes
         WHERE site_uid = :siteUid AND subject = 'competitor' AND http_status BETWEEN 200 AND 299
           AND observed_at < :dayAfter
       ),
       latest AS (SELECT * FROM looks WHERE age = 1 AND observed_at >= :startDate),
       before AS (SELECT * FROM looks WHERE age = 2)
     SELECT count(*) AS checked, count(before.page_url) AS compared,
       coalesce(sum(before.page_url IS NOT NULL AND (
         latest.title IS NOT before.title OR latest.h1 IS NOT before.h1
         OR latest.canonical_url IS NOT before.canonical_url OR latest.word_count IS NOT before.word_count
       )), 0) AS changed
     FROM latest LEFT JOIN before USING (page_url)`,
    { siteUid, startDate, dayAfter: addDays(endDate, 1) },
  )!;
  return { ...counted, limited: false };
}
