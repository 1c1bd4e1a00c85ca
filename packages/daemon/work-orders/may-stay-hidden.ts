import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { wasHiddenOnPurpose } from '../crawl/hidden-pages.ts';

/** An order that speaks of searches may be there to bring its pages into them. */
const OF_SEARCHES = /index|robots|search|google/i;
/** What Google has besides searches, which a hidden page can be about: "Google Ads", "google.com/maps", "Google's star rating". */
const OTHER_GOOGLE =
  /google(['’]s|\.com(\.au)?)?[\s/-]?((search\s)?ads|ad(words|vert\w*)?|analytics|tag([\s-]?manager)?|maps?|(my\s)?business|((customer|(5[\s-])?star)\s)?(reviews?|ratings?))\b/gi;
/** The same the other way round: "reviews on Google", "maps.google.com", and the address to write a review at. */
const ON_GOOGLE =
  /\b(ads|advert\w*|analytics|tagmanager|maps?|reviews?(\sus)?|ratings?|stars|rated\s[\d.]+)(\s(on|from)\s|\.)google\b|search\.google\.com\/local\b/gi;

/** Whether a page may go on asking search engines to leave it out, as it did before anybody was to work on it. */
export function mayStayHidden(
  workspace: WorkspaceStore,
  { site_uid: siteUid, title, brief_md, acceptance_checks_json, created_at }: WorkOrderRow,
  url: string,
): boolean {
  const isOfSearches = [title, brief_md, acceptance_checks_json].some((text) =>
    OF_SEARCHES.test(text.replaceAll(OTHER_GOOGLE, '').replaceAll(ON_GOOGLE, '')),
  );
  return !isOfSearches && wasHiddenOnPurpose(workspace, siteUid, url, created_at);
}
