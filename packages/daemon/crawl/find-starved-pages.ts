import type { FindingInput } from '#engine/storage/workspace/crawl-findings.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import type { CrawledSite } from './crawler.ts';
import { SEARCHED_DAYS, type SearchedPage } from './searched-pages.ts';

/** With fewer pages, hardly any has more links than this. */
const FEWEST_PAGES = 6;
const FEW_LINKS = 1;
/** What is shown less often isn't what people search for. */
const MIN_IMPRESSIONS = 50;
const MOST_FOUND = 20;

/** The pages that people search for and hardly any other page links to. Only a whole crawl can tell. */
export function findStarvedPages(
  { pages, addresses }: CrawledSite,
  searched: readonly SearchedPage[],
): FindingInput[] {
  if (pages.length < FEWEST_PAGES) return [];
  const linkedFrom = new Map<string, Set<number>>();
  for (const address of addresses.all) {
    const ending = addresses.endOf(address);
    if (!ending) continue;
    const from = linkedFrom.getOrInsertComputed(ending.end.url, () => new Set());
    for (const place of address.linkedFrom) from.add(place);
  }
  const places = new Map(pages.map(({ url }, place) => [pathOf(url), place]));
  return searched
    .flatMap(({ path, clicks, impressions }): FindingInput[] => {
      const place = places.get(path);
      if (place === undefined || path === '/' || impressions < MIN_IMPRESSIONS) return [];
      const { url: pageUrl } = pages[place]!;
      const links = linkedFrom.get(pageUrl)!.difference(new Set([place])).size;
      if (links > FEW_LINKS) return [];
      const others = pages.length - 1;
      const found = `In ${SEARCHED_DAYS} days, searches showed it ${plural(impressions, 'time')} and brought ${plural(clicks, 'click')}.`;
      return [
        {
          pageUrl,
          severity: 'medium',
          title: `${links === 0 ? 'No' : 'Hardly any'} page links to ${path}`,
          detail: `${links === 0 ? 'None' : formatInt(links)} of ${plural(others, 'other page')} ${links === 1 ? 'links' : 'link'} to it. ${found}`,
          evidence: { internalLinks: links, pages: pages.length, clicks, impressions },
        },
      ];
    })
    .slice(0, MOST_FOUND);
}

function pathOf(address: string): string {
  const { pathname, search } = new URL(address);
  return pathname + search;
}
