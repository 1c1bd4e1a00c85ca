import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { wasHiddenOnPurpose } from '../crawl/hidden-pages.ts';

/** An order that speaks of searches may be there to bring its pages into them. */
const OF_SEARCHES = /index|robots|search|google/i;
/** Google's adverts, its maps with their business profiles, and its reviews: a hidden page can be about them. */
const BESIDES_SEARCHES =
  /google(?:['’]s|\.com(?:\.au)?)?[\s/-](?:ad(?:s|words|vert\w*)?|maps?|(?:my\s)?business|(?:(?:customer|star|5-star)\s)?(?:reviews?|ratings?))\b|\b(?:ads|advert\w*|maps?|reviews?(?:\sus)?|ratings?|stars|rated\s[\d.]+)\s(?:on|from)\sgoogle\b/gi;

/** Whether a page may go on asking search engines to leave it out, as it did before anybody was to work on it. */
export function mayStayHidden(
  workspace: WorkspaceStore,
  { site_uid: siteUid, title, brief_md, acceptance_checks_json, created_at }: WorkOrderRow,
  url: string,
): boolean {
  const isOfSearches = [title, brief_md, acceptance_checks_json].some((text) =>
    OF_SEARCHES.test(text.replaceAll(BESIDES_SEARCHES, '')),
  );
  return !isOfSearches && wasHiddenOnPurpose(workspace, siteUid, url, created_at);
}
