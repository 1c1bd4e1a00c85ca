import { get } from '#engine/storage/query.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { exactAddresses, pageKey, pathOnSite } from '#shared/page-address.ts';
import { deadBecause } from '../../alerts/detectors/dead-urls.ts';
import { pageName } from '../../sites/page-name.ts';
import { type NoIndex, noIndexInWords } from '../../sources/web/find-no-index.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { movedStep } from '../moved-step.ts';

/**
 * What to do about a page that searches lose by itself: it is gone, has moved or asks to be left out, by whoever looked at
 * it last. Null for any other page.
 */
export function missingPageAdvice(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  url: string,
): string | null {
  const { workspace } = stores;
  // With and without a last slash, one can be gone and the other there. On subdomains, a site can have pages too.
  const page = { siteUid: site.site_uid, addresses: JSON.stringify(exactAddresses({ url }, url)) };
  const fetch = latestFetch(workspace, page);
  const crawl = latestCrawl(workspace, page);
  const byFetch = fetch && deadBecause(fetch, site);
  const isCrawlLatest = crawl !== null && (byFetch === null || crawl.at > fetch!.fetched_at);
  const reason = isCrawlLatest ? crawl.isGone === 1 && 'no longer exists' : byFetch;
  if (reason) return `The page ${reason}: bring it back, or redirect it to the one that takes its place.`;
  const address = isCrawlLatest || byFetch === null ? null : fetch!.final_url;
  // Some sites only add parameters.
  if (address !== null && !`${pageKey(address)}?`.startsWith(`${pageKey(url)}?`)) {
    const isElsewhere = pathOnSite({ url }, address) === null;
    const moved = isElsewhere ? movedStep(stores, site) : null;
    if (moved !== null) return moved;
    return `The page now leads to ${isElsewhere ? address : pageName(address)}: count the clicks of both together before you change anything.`;
  }
  const noIndex = toldNoIndex(workspace, page);
  return (
    noIndex &&
    `The page asks search engines to leave it out. ${noIndexInWords(noIndex)} Take that out, unless you hide the page on purpose.`
  );
}

type Page = { siteUid: string; addresses: string };

function latestFetch({ db }: WorkspaceStore, page: Page): SiteFetchRow | null {
  return get(
    db,
    `SELECT * FROM site_fetches
     WHERE site_uid = :siteUid AND target = 'url' AND url IN (SELECT value FROM json_each(:addresses))
     ORDER BY fetched_at DESC LIMIT 1`,
    page,
  );
}

/**
 * A crawl keeps the pages that it read, and of those that are gone only the links to them. These count from its start: a
 * page that it read at one address is there, even if links lead to another that isn't.
 */
function latestCrawl({ db }: WorkspaceStore, page: Page): { at: string; isGone: 0 | 1 } | null {
  return get(
    db,
    `SELECT observed_at AS at, 0 AS isGone FROM page_content_hashes
     WHERE site_uid = :siteUid AND subject = 'site' AND page_url IN (SELECT value FROM json_each(:addresses))
     UNION ALL
     SELECT coalesce((SELECT started_at FROM collection_runs WHERE id = run_id), detected_at), 1
     FROM crawl_findings, json_each(evidence_json, '$.links') AS link
     WHERE site_uid = :siteUid AND finding_kind = 'crawl' AND resolved_at IS NULL
       AND evidence_json ->> 'rule' = 'broken_link' AND link.value IN (SELECT value FROM json_each(:addresses))
     ORDER BY at DESC LIMIT 1`,
    page,
  );
}

/** Of the home page the daily check tells, and of the others the crawl. */
function toldNoIndex({ db }: WorkspaceStore, page: Page): NoIndex | null {
  return get(
    db,
    `SELECT evidence_json ->> 'where' AS "where",
       coalesce(evidence_json ->> 'says', evidence_json ->> 'metaRobots') AS says
     FROM crawl_findings
     WHERE site_uid = :siteUid AND resolved_at IS NULL AND page_url IN (SELECT value FROM json_each(:addresses))
       AND (finding_kind = 'crawl' AND evidence_json ->> 'rule' = 'noindex'
         OR finding_kind = 'health' AND evidence_json ->> 'metaRobots' IS NOT NULL)`,
    page,
  );
}
