import { get } from '#engine/storage/query.ts';
import { DAYS_COMPARED } from '#engine/storage/workspace/page-content-hashes.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { DAY_MS } from '#shared/durations.ts';
import { pageAddresses, withoutIndexFile } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type FoundChange, isMenuChange, linksOf } from './found-changes.ts';

/** How sites end the address of one and the same page. */
const ENDINGS = ['', '/', '/index.html', '/index.php'];

/**
 * The new page that a change is about, if a link there is all that it brought. Somebody who edits a page also adds links,
 * but mostly to pages that were there before.
 */
export function newPageOf(
  workspace: WorkspaceStore,
  change: FoundChange,
  changes: readonly FoundChange[],
  now: Date,
): string | null {
  if (!isMenuChange(change, 1)) return null;
  const { url, day, before, after } = change;
  const added = [...linksOf(after).difference(linksOf(before))];
  const [page, ...others] = new Set(added.map(pathOf));
  if (page === undefined || others.length > 0) return null;
  // The shortest of its addresses, so that a release of it covers the others.
  const link = added[0]!;
  const isNew =
    isNewSince(workspace, before, page, now) ??
    // Files are never checked, nor is every page. What several pages newly lead to is taken for one of the menu.
    changes.some((one) => one.day === day && hasNewLink(one, link) && pathOf(one.url) !== pathOf(url));
  return isNew ? link : null;
}

function pathOf(address: string): string {
  return parsePageUrl(withoutIndexFile(address))!.path;
}

/**
 * Whether a page was first seen by a later crawl than that of a check. A crawl can take hours, so what it read after the
 * check was there as well. Null when none has seen the page for months: one for Christmas is new again each year.
 */
function isNewSince(
  { db }: WorkspaceStore,
  { site_uid: siteUid, page_url: url, observed_at: checkedAt }: FoundChange['before'],
  page: string,
  now: Date,
): boolean | null {
  const { isNew } = get<{ isNew: number | null }>(
    db,
    `SELECT min(observed_at) >= (
       SELECT min(started_at) FROM collection_runs
       WHERE site_uid = :siteUid AND run_kind = 'full_audit' AND started_at > :checkedAt
     ) AS isNew
     FROM page_content_hashes
     WHERE site_uid = :siteUid AND subject = 'site' AND observed_at >= :since
       AND page_url IN (SELECT value FROM json_each(:addresses))`,
    {
      siteUid,
      checkedAt,
      since: isoUtcNow(new Date(now.getTime() - DAYS_COMPARED * DAY_MS)),
      addresses: JSON.stringify(ENDINGS.flatMap((ending) => pageAddresses({ url }, page + ending))),
    },
  )!;
  return isNew === null ? null : isNew === 1;
}

function hasNewLink({ fields, before, after }: FoundChange, link: string): boolean {
  const isIn = (links: string | null) => links!.includes(JSON.stringify(link));
  return fields.includes('links') && isIn(after.internal_links_json) && !isIn(before.internal_links_json);
}
