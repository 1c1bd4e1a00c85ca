import { all } from '#engine/storage/query.ts';
import { CRAWL_RULE, severityRank } from '#engine/storage/schema/triage-conditions.ts';
import type { CrawlFindingRow } from '#engine/storage/workspace/crawl-findings.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';

/**
 * A site's open findings of one kind, newest first. Of more than can be told, each problem keeps its worst page, which
 * is the one that the Inbox leads to: hundreds of pages without a description would leave no room for a broken link.
 */
export function worstFindings(
  { db }: WorkspaceStore,
  siteUid: string,
  findingKind: string,
  limit: number,
): CrawlFindingRow[] {
  const urgency = severityRank('severity');
  return all(
    db,
    `SELECT * FROM crawl_findings WHERE id IN (
       SELECT id FROM crawl_findings
       WHERE site_uid = :siteUid AND finding_kind = :findingKind AND resolved_at IS NULL
       ORDER BY row_number() OVER (PARTITION BY ${CRAWL_RULE} ORDER BY ${urgency} DESC, page_url) > 1,
         ${urgency} DESC, detected_at DESC
       LIMIT :limit
     )
     ORDER BY detected_at DESC, rowid`,
    { siteUid, findingKind, limit },
  );
}
