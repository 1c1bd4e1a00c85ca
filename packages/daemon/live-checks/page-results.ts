import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { typedPath } from '#shared/page-address.ts';
import { normalizePageUrl } from '#shared/page-url.ts';

/** What is known of one page of a Work Order. */
export interface PageResult {
  url: string;
  /** The page of the site that the address belongs to, which may lead there from another host. */
  page?: string;
  /** Why nothing was found out about it this time. */
  error?: string;
}

/**
 * What an order keeps of its pages: the newest result of each, the worst first. That one also stands by itself, for
 * whoever reads a single result, as all were before.
 */
export function withResults<Result extends PageResult>(
  stored: string | null,
  site: SiteRow,
  found: readonly Result[],
  badness: (result: Result) => number,
): Result & { results: Result[] } {
  const { results, ...single } = safeJsonObject(stored);
  const earlier = (Array.isArray(results) ? results : 'url' in single ? [single] : []) as Result[];
  const byPage = new Map<string, Result>();
  for (const result of [...earlier, ...found]) {
    const path = typedPath(site, result.url);
    // A preview of the change is no page of the site.
    if (path === null) continue;
    const page = new URL(site.url).origin + path;
    const key = normalizePageUrl(page);
    const known = byPage.get(key);
    if (known && known.error === undefined && result.error !== undefined) continue;
    // Moved to the end, so that the newest comes first among equals.
    byPage.delete(key);
    byPage.set(key, { ...result, page });
  }
  const all = [...byPage.values()].reverse().sort((a, b) => badness(b) - badness(a));
  return { ...(all[0] ?? found[0]!), results: all };
}
