import { get } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { keptUntilChanged } from './kept-answers.ts';

/** Where the pages of all properties begin, such as "https://shop.example.com", each once. */
export function pageOrigins(store: GscStore): readonly string[] {
  return keptUntilChanged(store, 'page origins', () => {
    const origins = new Set<string>();
    for (let page = firstPage(store, ''); page !== null; ) {
      const origin = originOf(page);
      origins.add(origin);
      // Passes over all others at that origin: "0" is the character that follows the slash.
      page = firstPage(store, page, `${origin}0`);
    }
    return [...origins];
  });
}

/** The scheme and host of a page's address, as Search Console spells them. */
export function originOf(address: string): string {
  return /^(?:\w+:\/\/)?[^/?#]*/.exec(address)![0];
}

function firstPage({ db }: GscStore, after: string, orAfter = ''): string | null {
  const page = get<{ page_url: string }>(
    db,
    'SELECT page_url FROM gsc_pages WHERE page_url > max(:after, :orAfter) ORDER BY page_url LIMIT 1',
    { after, orAfter },
  );
  return page?.page_url ?? null;
}
