import type { FindingInput } from '#engine/storage/workspace/crawl-findings.ts';
import { pageKey, withoutIndexFile } from '#shared/page-address.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import type { CrawledSite } from './crawler.ts';
import { SEARCHED_DAYS, type SearchedPage } from './searched-pages.ts';

/** With fewer pages, hardly any has more links than this. */
const FEWEST_PAGES = 6;
const FEW_LINKS = 1;
/** What is shown less often isn't what people search for. */
const MIN_IMPRESSIONS = 50;
const MOST_FOUND = 20;

/**
 * The pages that people search for and hardly any other page links to, whichever way the links and Google write their
 * addresses. Only a whole crawl can tell.
 */
export function findStarvedPages(
  { pages, addresses }: CrawledSite,
  searched: readonly SearchedPage[],
): FindingInput[] {
  if (pages.length < FEWEST_PAGES) return [];
  const keys = pages.map(({ url }) => keyOf(url));
  const addressOf = new Map(pages.map(({ url }, place) => [keys[place], url]));
  const linkedFrom = new Map<string, Set<string>>();
  for (const address of addresses.all) {
    const ending = addresses.endOf(address);
    if (!ending) continue;
    const from = linkedFrom.getOrInsertComputed(keyOf(ending.end.url), () => new Set());
    for (const place of address.linkedFrom) from.add(keys[place]!);
  }
  const others = addressOf.size - 1;
  const { origin } = new URL(pages[0]!.url);
  return searched
    .flatMap(({ path, clicks, impressions }): FindingInput[] => {
      const key = keyOf(origin + path);
      const pageUrl = addressOf.get(key);
      if (pageUrl === undefined || key === pageKey(origin) || impressions < MIN_IMPRESSIONS) return [];
      const links = linkedFrom.get(key)!.difference(new Set([key])).size;
      if (links > FEW_LINKS) return [];
      const found = `In ${SEARCHED_DAYS} days, searches showed it ${plural(impressions, 'time')} and brought ${plural(clicks, 'click')}.`;
      return [
        {
          pageUrl,
          severity: 'medium',
          title: `${links === 0 ? 'No' : 'Hardly any'} page links to ${pathOf(pageUrl)}`,
          detail: `${links === 0 ? 'None' : formatInt(links)} of ${plural(others, 'other page')} ${links === 1 ? 'links' : 'link'} to it. ${found}`,
          evidence: { internalLinks: links, pages: others + 1, clicks, impressions },
        },
      ];
    })
    .slice(0, MOST_FOUND);
}

function keyOf(address: string): string {
  return pageKey(withoutIndexFile(address));
}

function pathOf(address: string): string {
  const { pathname, search } = new URL(address);
  return pathname + search;
}
