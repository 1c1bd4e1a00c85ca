import { normalizeDomain } from '#shared/canonical-text.ts';
import { get } from '../query.ts';
import type { GscStore } from './gsc-store.ts';
import { keptUntilChanged } from './kept-answers.ts';

export interface PageOrigin {
  /** As the pages begin, such as "https://www.example.com". */
  origin: string;
  /** The same as sites have it for their domain. */
  host: string;
}

/** Where the pages of all properties begin, each once. */
export function pageOrigins(store: GscStore): readonly PageOrigin[] {
  return keptUntilChanged(store, 'page origins', () => {
    const origins = new Set<string>();
    for (let page = firstPage(store, ''); page !== null; ) {
      const origin = originOf(page);
      origins.add(origin);
      // Passes over all others below that origin: "0" is the character that follows the slash.
      page = firstPage(store, page.startsWith(`${origin}/`) ? `${origin}0` : page);
    }
    return [...origins].map((origin) => ({ origin, host: normalizeDomain(origin) }));
  });
}

/** The scheme and host of a page's address, as Search Console spells them. */
export function originOf(address: string): string {
  return /^(?:\w+:\/\/)?[^/?#]*/.exec(address)![0];
}

function firstPage({ db }: GscStore, after: string): string | null {
  const page = get<{ page_url: string }>(
    db,
    'SELECT page_url FROM gsc_pages WHERE page_url > :after ORDER BY page_url LIMIT 1',
    { after },
  );
  return page?.page_url ?? null;
}
