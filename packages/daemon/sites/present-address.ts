import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { CollectionRunRow } from '#engine/storage/workspace/collection-runs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';

/** Whether a crawl or snapshot began where the site is now. What it found at another address says nothing of this one. */
export function isOfPresentAddress({ summary_json }: CollectionRunRow, { url }: SiteRow): boolean {
  const { siteUrl = url } = safeJsonObject(summary_json);
  return siteUrl === url;
}
