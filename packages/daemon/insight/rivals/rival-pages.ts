import { listLatestPageContentHashes } from '#engine/storage/workspace/page-content-hashes.ts';
import { pageKey } from '#shared/page-address.ts';
import { cleanSearch } from '#shared/page-url.ts';
import { ownAddresses } from '../../sites/own-hosts.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { keyOfResult, type ShortlistResult, savedShortlists } from './saved-shortlists.ts';

/** A visit takes a moment, and nobody compares more. */
const MOST_PAGES = 25;

/** The pages that stand beside a site in its latest searches, those in most of them first. */
export function rivalPages(stores: TaskStores, siteUid: string): string[] {
  const { workspace } = stores;
  const isOwn = ownAddresses(stores, requireSite(workspace, { siteUid }));
  // Under the address of earlier visits, so that there is something to compare with.
  const addresses = new Map(
    listLatestPageContentHashes(workspace, siteUid, 'competitor').map(({ page_url }) => [
      pageKey(page_url),
      page_url,
    ]),
  );
  const timesSeen = new Map<string, number>();
  for (const { current, previous } of savedShortlists(workspace, siteUid).searches) {
    for (const result of [...current.results, ...(previous?.results ?? [])]) {
      if (isOwn(result.url ?? result.domain)) continue;
      const address = addresses.getOrInsertComputed(keyOfResult(result), () => addressOf(result));
      timesSeen.set(address, (timesSeen.get(address) ?? 0) + 1);
    }
  }
  return [...timesSeen]
    .sort((a, b) => b[1] - a[1])
    .slice(0, MOST_PAGES)
    .map(([address]) => address);
}

function addressOf({ domain, url }: ShortlistResult): string {
  const address = new URL(url ?? `https://${domain}/`);
  address.search = cleanSearch(address.search);
  address.hash = '';
  address.username = '';
  address.password = '';
  return address.href;
}
