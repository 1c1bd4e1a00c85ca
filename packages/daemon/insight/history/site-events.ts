import { all } from '#engine/storage/query.ts';
import { listReleases } from '#engine/storage/workspace/releases.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, isIsoDate } from '#shared/calendar-day.ts';
import type { HistoryEvent, HistorySignals } from '#shared/history/history-signals.ts';
import type { Period } from '#shared/history/periods.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { plural } from '#shared/plain-number.ts';
import { sumOf } from '#shared/sum.ts';
import { liveReleases } from '../../releases/live-releases.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';

type SiteDays = Record<'siteUid' | 'startDate' | 'endDate', string>;

interface CountedDay {
  date: string;
  count: number;
}

/** What stands first on a day that has several. */
const KINDS: readonly HistoryEvent['kind'][] = ['release', 'page_change', 'health', 'crawl', 'rank', 'ai'];

/** What happened to a site in some days and what was looked at, newest first. All but releases are one event a day. */
export function siteEvents(
  workspace: WorkspaceStore,
  site: SiteRow,
  period: Period,
  dailyAi: HistorySignals['dailyAi'],
): HistoryEvent[] {
  const range = { siteUid: site.site_uid, startDate: period.startDate, endDate: period.endDate };
  const events = [
    ...releases(workspace, range),
    ...pageChanges(workspace, site, range),
    ...siteChecks(workspace, range),
    ...crawls(workspace, range),
    ...rankChecks(workspace, range),
    ...answers(dailyAi),
  ];
  return events.sort((a, b) => b.date.localeCompare(a.date) || KINDS.indexOf(a.kind) - KINDS.indexOf(b.kind));
}

/** Those that went live. Older records may hold any text for a date, which an answer has no place for. */
function releases(workspace: WorkspaceStore, { siteUid, startDate, endDate }: SiteDays): HistoryEvent[] {
  return listReleases(workspace, siteUid)
    .filter(liveReleases(workspace))
    .filter(({ release_date: date }) => isIsoDate(date) && date >= startDate && date <= endDate)
    .map(({ release_date: date, label }) => ({ date, kind: 'release', label }));
}

/** Pages that differ from how they looked the time before. The edit itself may be older. */
function pageChanges({ db }: WorkspaceStore, site: SiteRow, range: SiteDays): HistoryEvent[] {
  const { startDate, endDate } = range;
  const changes = all<{ page_url: string; observed_at: string }>(
    db,
    `SELECT latest.page_url, latest.observed_at
     FROM page_content_hashes AS latest JOIN page_content_hashes AS before
       ON before.site_uid = latest.site_uid AND before.page_url = latest.page_url AND before.observed_at = (
         SELECT max(observed_at) FROM page_content_hashes AS earlier
         WHERE earlier.site_uid = latest.site_uid AND earlier.page_url = latest.page_url
           AND earlier.observed_at < latest.observed_at AND earlier.http_status BETWEEN 200 AND 299
       )
     WHERE latest.site_uid = :siteUid AND latest.subject = 'site' AND latest.http_status BETWEEN 200 AND 299
       AND latest.observed_at >= :from AND latest.observed_at < :to
       AND (
         latest.title IS NOT before.title OR latest.h1 IS NOT before.h1
         OR latest.canonical_url IS NOT before.canonical_url
         -- Only where both looks could tell.
         OR latest.raw_visible_text_sha256 <> before.raw_visible_text_sha256
       )
     ORDER BY latest.page_url`,
    // A day of the site can begin before that of UTC, and end after it.
    { siteUid: range.siteUid, from: addDays(startDate, -1), to: addDays(endDate, 2) },
  );
  const days = Map.groupBy(changes, ({ observed_at }) => dayOfSite(site, new Date(observed_at)));
  return [...days]
    .filter(([date]) => date >= startDate && date <= endDate)
    .map(([date, ofDay]) => {
      const [first = '', ...others] = new Set(
        ofDay.map(({ page_url }) => parsePageUrl(page_url)?.path ?? page_url),
      );
      const label = others.length === 0 ? first : `${first} and ${plural(others.length, 'other page')}`;
      return { date, kind: 'page_change', label };
    });
}

/** The last look of each day at the home page. */
function siteChecks({ db }: WorkspaceStore, range: SiteDays): HistoryEvent[] {
  const days = all<{ date: string; status: number | null }>(
    db,
    `SELECT substr(started_at, 1, 10) AS date, summary_json ->> 'httpStatus' AS status, max(started_at)
     FROM collection_runs
     WHERE site_uid = :siteUid AND started_at >= :startDate AND started_at < :dayAfter
       -- A run that was cut short says nothing of the site.
       AND json_type(summary_json, '$.httpStatus') IS NOT NULL AND summary_json ->> 'interrupted_reason' IS NULL
     GROUP BY date`,
    { siteUid: range.siteUid, startDate: range.startDate, dayAfter: addDays(range.endDate, 1) },
  );
  return days.map(({ date, status }) => ({
    date,
    kind: 'health',
    label: status === null ? 'The home page gave no answer' : `The home page answered with HTTP ${status}`,
  }));
}

function crawls({ db }: WorkspaceStore, range: SiteDays): HistoryEvent[] {
  const days = all<CountedDay>(
    db,
    `SELECT substr(observed_at, 1, 10) AS date, count(DISTINCT page_url) AS count FROM page_content_hashes
     WHERE site_uid = :siteUid AND subject = 'site' AND observed_at >= :startDate AND observed_at < :dayAfter
     GROUP BY date`,
    { siteUid: range.siteUid, startDate: range.startDate, dayAfter: addDays(range.endDate, 1) },
  );
  return days.map((day) => ({
    date: day.date,
    kind: 'crawl',
    label: `${plural(day.count, 'page')} crawled`,
  }));
}

function rankChecks({ db }: WorkspaceStore, range: SiteDays): HistoryEvent[] {
  const days = all<CountedDay>(
    db,
    `SELECT observed_date AS date, count(*) AS count FROM rank_observations
     WHERE site_uid = :siteUid AND kind IN ('serp_google', 'serp_bing', 'local_pack', 'maps_pin')
       AND observed_date BETWEEN :startDate AND :endDate
     GROUP BY date`,
    { ...range },
  );
  return days.map((day) => ({ date: day.date, kind: 'rank', label: plural(day.count, 'ranking check') }));
}

function answers(dailyAi: HistorySignals['dailyAi']): HistoryEvent[] {
  return [...Map.groupBy(dailyAi, ({ date }) => date)].flatMap(([date, ofDay]) => {
    const samples = sumOf(ofDay, (counts) => counts.samples);
    return samples === 0 ? [] : [{ date, kind: 'ai', label: `${plural(samples, 'AI answer')} sampled` }];
  });
}
