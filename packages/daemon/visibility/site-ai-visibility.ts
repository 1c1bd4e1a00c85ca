/*
 * Gathers from the workspace what is known of a site's standing with AI crawlers, in AI Overviews
 * and in Bing, without fetching anything. The counts are taken from the same list of searches that
 * is returned, so they agree with it and cover no more than its limit. Null stands for unknown
 * throughout and is kept apart from 0.
 */
import { all } from '#engine/storage/query.ts';
import { getLatestMetrics } from '#engine/storage/workspace/metric-observations.ts';
import { type RankObservationRow, searchKey } from '#engine/storage/workspace/rank-observations.ts';
import { getLatestSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { listTrackedTargets } from '#engine/storage/workspace/tracked-targets.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SiteAiVisibility } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { aiCrawlerAccess } from '../sources/web/robots-access.ts';

const MOST_SEARCHES = 500;

/** Which AI crawlers a site lets in, and what AI Overviews and Bing made of it. */
export function siteAiVisibility(workspace: WorkspaceStore, site: SiteRow): SiteAiVisibility {
  const siteUid = site.site_uid;
  const robots = getLatestSiteFetch(workspace, siteUid, 'robots');
  const serpObservations = latestSearches(workspace, siteUid);
  // Three steps, as an overview can be unread, absent, or present with its links unread. Of four
  // searches with (present, cited) of (null, null), (0, null), (1, null) and (1, 1), three are
  // checked, two present and one assessed, which gives one cited and one unknown.
  const checked = serpObservations.filter(({ aio_present }) => aio_present !== null);
  const present = checked.filter(({ aio_present }) => aio_present === 1);
  const assessed = present.filter(({ aio_cited }) => aio_cited !== null);
  return {
    siteUid,
    robotsObservedAt: robots?.fetched_at ?? null,
    crawlers: robots ? aiCrawlerAccess(robots, site.url) : [],
    aioCheckedCount: checked.length,
    aioPresentCount: checked.length > 0 ? present.length : null,
    // Where there is no overview, there is none that leaves the site out.
    aioCitedCount: assessed.length > 0 ? assessed.filter(({ aio_cited }) => aio_cited === 1).length : null,
    aioCitationUnknownCount: present.length - assessed.length,
    serpTargets: listTrackedTargets(workspace, siteUid, { kind: 'serp_google', activeOnly: false }),
    serpObservations,
    bing: bingFigures(workspace, site),
  };
}

/** The latest check of each search at each place, newest first. */
function latestSearches({ db }: WorkspaceStore, siteUid: string): RankObservationRow[] {
  // The window numbers the checks of one search at one place from the newest down, and the id
  // decides between two of the same day. Place 1 is then the latest check.
  const checks = all<RankObservationRow>(
    db,
    `SELECT * FROM rank_observations WHERE id IN (
       SELECT id FROM (
         SELECT id, row_number() OVER (
           PARTITION BY query_text, location_label, location_coordinate ORDER BY observed_date DESC, id DESC
         ) AS place
         FROM rank_observations WHERE site_uid = :siteUid AND kind = 'serp_google'
       ) WHERE place = 1
     )
     ORDER BY observed_date DESC, id DESC`,
    { siteUid },
  );
  // The query tells searches apart by their exact columns, while searchKey decides here what is
  // one search. groupBy keeps the order of the rows, so the first of a group is its newest. The
  // sort comes before the cut, so beyond the limit it is the searches checked longest ago that are
  // left out.
  return [...Map.groupBy(checks, searchKey).values()]
    .map(([latest]) => latest!)
    .sort(
      (a, b) => b.observed_date.localeCompare(a.observed_date) || a.query_text.localeCompare(b.query_text),
    )
    .slice(0, MOST_SEARCHES);
}

function bingFigures(workspace: WorkspaceStore, site: SiteRow): SiteAiVisibility['bing'] {
  // Rows without a number go first, so that the date below belongs to a figure that is shown: with
  // no page count but 12 clicks, it is the date of the clicks.
  const metrics = getLatestMetrics(workspace, site.site_uid).filter(
    ({ dimension_key, value_num }) => dimension_key === '' && value_num !== null,
  );
  const latest = (key: string) => metrics.find(({ metric_key }) => metric_key === key);
  const [pages, clicks, impressions] = ['bing_indexed_pages', 'bing_clicks', 'bing_impressions'].map(latest);
  // An empty address becomes null through ||, while the figures use ?? so that a real 0 stays 0.
  return {
    siteUrl: site.bing_site_url || null,
    indexedPages: pages?.value_num ?? null,
    clicks: clicks?.value_num ?? null,
    impressions: impressions?.value_num ?? null,
    observedDate: (pages ?? clicks ?? impressions)?.observed_date ?? null,
  };
}
