import {
  listCrawlFindings,
  resolveCrawlFinding,
  upsertCrawlFinding,
} from '#engine/storage/workspace/crawl-findings.ts';
import { getSite, listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { DAY_MS } from '#shared/durations.ts';
import { indexStateOf } from '#shared/index-state.ts';
import { pathOnSite } from '#shared/page-address.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { DueTask } from '../jobs/due-task.ts';
import { dailyFrom } from '../jobs/schedules.ts';
import { pageName } from '../sites/page-name.ts';
import { isForPrograms } from './check-live-page.ts';
import { type Inspected, inspectUrls } from './inspect-urls.ts';

/** A little less than a week: the daily look never comes to the minute. */
const ASK_AGAIN_AFTER_MS = 6.5 * DAY_MS;

/** The Inbox tells of each page that Google leaves out, until Google says otherwise. */
export function saveIndexFindings(
  workspace: WorkspaceStore,
  siteUid: string,
  results: readonly Inspected[],
): void {
  joinWrites(workspace.db, () => {
    const site = getSite(workspace, siteUid);
    // It was removed while Google was asked.
    if (!site) return;
    const open = new Map(listLeftOut(workspace, siteUid).map(({ page_url, id }) => [page_url, id]));
    for (const { url, verdict, coverageState, googleCanonical } of results) {
      const state = indexStateOf({ verdict, coverageState });
      const id = open.get(url);
      if (state === 'left_out' && !isForPrograms(url)) {
        upsertCrawlFinding(workspace, {
          ...{ id, siteUid, findingKind: 'url_inspection', pageUrl: url, severity: 'medium' },
          title: `Google has not indexed ${pathOnSite(site, url) === null ? url : pageName(url)}`,
          detail: `${coverageState ? `It says “${coverageState}”` : 'It gives no reason'}, and is asked again every week.`,
          evidence: { verdict, coverageState, googleCanonical },
        });
      } else if (state !== null && id) resolveCrawlFinding(workspace, id);
    }
  });
}

/** New pages are often not in the index yet when Google is first asked about them. */
export const askAgainForPages: DueTask = {
  name: 'ask_again_for_pages',
  isDue: dailyFrom(4),
  async run({ service, safePoint, signal }) {
    const { workspace } = service.stores;
    const before = isoUtcNow(new Date(Date.now() - ASK_AGAIN_AFTER_MS));
    for (const site of listSites(workspace)) {
      safePoint();
      const urls = listLeftOut(workspace, site.site_uid).flatMap(({ detected_at, page_url }) =>
        detected_at <= before ? page_url : [],
      );
      const { results } = await inspectUrls(service, site, urls, signal);
      saveIndexFindings(workspace, site.site_uid, results);
    }
    return {};
  },
};

function listLeftOut(workspace: WorkspaceStore, siteUid: string) {
  return listCrawlFindings(workspace, siteUid, { findingKind: 'url_inspection', limit: 2_000 });
}
