import { all } from '#engine/storage/query.ts';
import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { pageKey } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { releaseCoversPage } from '#shared/releases/route-freeze.ts';
import { sumOf } from '#shared/sum.ts';
import type { Touched } from './release-addresses.ts';

/** A page with those that lead to it. */
interface RedirectedPages {
  to: string;
  from: readonly string[];
}

/** The pages of a site to which others lead, by the latest daily look at these. */
export function redirectedPages({ db }: WorkspaceStore, { site_uid: siteUid }: SiteRow): RedirectedPages[] {
  const found = all<{ from: string; to: string }>(
    db,
    `SELECT url AS "from", final_url AS "to" FROM site_fetches
     WHERE http_status = 200 AND final_url <> url AND id IN (
       SELECT max(id) FROM site_fetches WHERE site_uid = :siteUid AND target = 'url' GROUP BY url
     )`,
    { siteUid },
  ).filter(({ from, to }) => pageKey(from) !== pageKey(to));
  const byPage = [...Map.groupBy(found, ({ to }) => pageKey(to)).values()];
  return byPage.map((leading) => ({ to: leading[0]!.to, from: leading.map(({ from }) => from) }));
}

/**
 * The addresses at which a release's pages are counted besides those that it names: all that a renamed page had. A page that
 * Google showed in the four weeks before only took others in. An address that kept its clicks after the two weeks that are
 * judged was redirected later.
 */
export function otherAddressesOf(
  site: SiteRow,
  redirected: readonly RedirectedPages[],
  { pages, releaseDate }: Touched,
  daysOf: (page: string, startDate: string, endDate: string) => readonly PropertyDay[],
): string[] {
  const isNamed = (address: string) =>
    normalizeDomain(address) === normalizeDomain(site.url) &&
    releaseCoversPage(pages, parsePageUrl(address)!.path);
  const around = (page: string, first: number, last: number) =>
    daysOf(page, addDays(releaseDate, first), addDays(releaseDate, last));
  /** On most days. A small page that nobody clicked was there too. */
  const wasShown = (page: string) => {
    const days = around(page, -28, -1);
    return days.filter(({ impressions }) => impressions > 0).length > days.length / 2;
  };
  const clicksOf = (days: readonly PropertyDay[]) => sumOf(days, ({ clicks }) => clicks);
  const wasKept = (page: string) => clicksOf(around(page, 15, 28)) > clicksOf(around(page, -14, -1)) / 2;
  return redirected
    .filter(({ to, from }) => [to, ...from].some(isNamed) && !wasShown(to))
    .flatMap(({ to, from }) => [to, ...from])
    .filter((address) => !(wasShown(address) && wasKept(address)));
}
