import { all, get } from '#engine/storage/query.ts';
import { type CrawlFindingRow, resolveCrawlFinding } from '#engine/storage/workspace/crawl-findings.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { pageKey } from '#shared/page-address.ts';
import type { CrawledNoIndex, CrawledPage, CrawledSite } from './crawler.ts';
import type { SearchedPages } from './searched-pages.ts';

/** A page that asks search engines to leave it out. */
export interface HiddenPage extends Pick<CrawledPage, 'url' | 'canonical'> {
  key: string;
  noIndex: CrawledNoIndex;
  /** What searches brought it within a year. */
  clicks: number;
}

/** The crawl's summary is sent to whoever lists runs. */
const MOST_KEPT = 100;

/** Of the home page the daily check tells. */
export function findHiddenPages(
  pages: readonly CrawledPage[],
  { clicksInYear }: Pick<SearchedPages, 'clicksInYear'>,
): HiddenPage[] {
  // Some sites answer both with and without "www.".
  const [, ...others] = new Map(pages.map((page) => [pageKey(page.url), page]));
  return others.flatMap(([key, { url, canonical, noIndex }]) =>
    noIndex ? { key, url, canonical, noIndex, clicks: clicksInYear.get(key) ?? 0 } : [],
  );
}

/** The keys of those that are hidden on purpose, to be kept with the crawl. Null when it can't tell. */
export function hiddenOnPurpose({
  isWhole,
  searched,
  hidden,
}: Pick<CrawledSite, 'isWhole'> & { searched: SearchedPages; hidden: HiddenPage[] }): string[] | null {
  if (!isWhole || !searched.isWholeYear) return null;
  return hidden
    .filter(({ clicks }) => clicks === 0)
    .map(({ key }) => key)
    .slice(0, MOST_KEPT);
}

/** Whether a page was hidden on purpose at some time, by the last crawl until then that could tell. */
export function wasHiddenOnPurpose(
  { db }: WorkspaceStore,
  siteUid: string,
  address: string,
  at: string,
): boolean {
  const found = get(
    db,
    `SELECT value FROM json_each((
       SELECT summary_json -> '$.hidden' FROM collection_runs
       WHERE site_uid = :siteUid AND run_kind = 'full_audit' AND finished_at <= :at
         AND json_type(summary_json, '$.hidden') = 'array'
       ORDER BY started_at DESC LIMIT 1
     )) WHERE value = :key`,
    { siteUid, at, key: pageKey(address) },
  );
  return found !== null;
}

/** Ends the finding of a page that was seen open to searches, without its scripts. What only these ask for stays told. */
export function endNoIndexFinding(workspace: WorkspaceStore, siteUid: string, address: string): void {
  const served = all<Pick<CrawlFindingRow, 'id' | 'page_url'>>(
    workspace.db,
    `SELECT id, page_url FROM crawl_findings
     WHERE site_uid = :siteUid AND finding_kind = 'crawl' AND resolved_at IS NULL
       AND evidence_json ->> 'rule' = 'noindex' AND evidence_json ->> 'isScripted' = 0`,
    { siteUid },
  );
  for (const { id, page_url } of served) {
    if (pageKey(page_url) === pageKey(address)) resolveCrawlFinding(workspace, id);
  }
}
