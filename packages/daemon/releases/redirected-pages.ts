import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { pageKey } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';
import { METHOD } from './metric-tests.ts';

/** A page that leads to another. */
export interface RedirectedPage {
  from: string;
  to: string;
}

/** The pages that lead to others, by the latest daily look at each. */
export function redirectedPages({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow): RedirectedPage[] {
  return all<RedirectedPage>(
    db,
    `SELECT url AS "from", final_url AS "to" FROM site_fetches
     WHERE http_status = 200 AND final_url <> url AND id IN (
       SELECT max(id) FROM site_fetches WHERE site_uid = :siteUid AND target = 'url' GROUP BY url
     )`,
    { siteUid },
  ).filter(({ from, to }) => pageKey(from) !== pageKey(to));
}

/**
 * Under which other addresses the pages of a release are counted: the old ones of a page that it names, and the new one. An
 * old address that kept its clicks after the judged weeks was redirected later, and a page that was the busier one before the
 * release only took others in.
 */
export function otherAddressesOf(
  redirected: readonly RedirectedPage[],
  pages: readonly string[],
  releaseDate: string,
  clicksAt: (page: string, startDate: string, endDate: string) => number,
): string[] {
  const isNamed = (address: string) => releaseCoversPage(pages, parsePageUrl(address)!.path);
  const before = (page: string) =>
    clicksAt(page, addDays(releaseDate, -METHOD.max_window_days), addDays(releaseDate, -1));
  const judged = addDays(releaseDate, METHOD.target_window_days);
  const redirectedByThen = ({ from }: RedirectedPage) =>
    clicksAt(from, addDays(judged, 1), addDays(judged, METHOD.max_window_days)) <= before(from) / 2;
  const newOnes = redirected
    .filter(
      (page) =>
        isNamed(page.from) &&
        !isNamed(page.to) &&
        redirectedByThen(page) &&
        before(page.to) < before(page.from),
    )
    .map(({ to }) => to);
  const leads = new Set(newOnes.map(pageKey));
  const oldOnes = redirected
    .filter(
      (page) =>
        !isNamed(page.from) && (isNamed(page.to) || leads.has(pageKey(page.to))) && redirectedByThen(page),
    )
    .map(({ from }) => from);
  return [...new Set([...newOnes, ...oldOnes])];
}
