import { get } from '#engine/storage/query.ts';
import type { PageContentHashRow } from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { pageAddresses, typedPath, withoutIndexFile, withoutMarks } from '#shared/page-address.ts';
import { Slots } from '../../jobs/slots.ts';
import type { ServiceContext } from '../../service-context.ts';
import { answerText } from '../../sources/http/http-client.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import { isPage } from '../../sources/web/is-page.ts';
import { requestPage } from '../../sources/web/request-page.ts';
import { targetsOf } from '../targets.ts';
import type { StandingPage } from './claims/page-texts.ts';

/** An agent waits, and an order can name thousands of pages. */
const LONGEST_MS = 20_000;
const MOST_PAGES = 20;
/** Each takes the site some work. */
const AT_ONCE = 4;

type CrawledPage = Pick<PageContentHashRow, 'page_url' | 'title' | 'raw_visible_text_sha256'>;

/** An order's pages as they are served now, of those that a crawl had read before the order was made. */
export async function standingPages(
  { http, stores }: ServiceContext,
  site: SiteRow,
  order: WorkOrderRow,
  signal: AbortSignal,
): Promise<StandingPage[]> {
  const crawled = new Map<string, CrawledPage>();
  for (const target of targetsOf(order)) {
    const read = lastRead(stores.workspace, site, order, target);
    if (read) crawled.set(read.page_url, read);
    if (crawled.size === MOST_PAGES) break;
  }
  const time = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]);
  const ask = async (read: CrawledPage): Promise<StandingPage[]> => {
    const { page_url: url, title, raw_visible_text_sha256: textSha256 } = read;
    try {
      const answer = await requestPage(http, url, time);
      return isPage(answer) ? [{ html: answerText(answer), title, textSha256 }] : [];
    } catch (error) {
      if (error instanceof HttpFailure) return [];
      throw error;
    }
  };
  const slots = new Slots(AT_ONCE);
  const pages = Array.from(crawled.values(), (read) => slots.take(() => ask(read)));
  return (await Promise.all(pages)).flat();
}

/** What the last crawl before an order read at the address of a target. */
export function lastRead(
  { db }: WorkspaceStore,
  site: SiteRow,
  { created_at: madeAt }: WorkOrderRow,
  target: string,
): CrawledPage | null {
  const path = typedPath(site, withoutMarks(target));
  if (path === null) return null;
  // Most sites have a page with and without a slash at its end, and a crawl reads either.
  const paths = [path, withoutIndexFile(path)].flatMap((each) =>
    ['', '/'].map((end) => each.replace(/\/?(?=\?|$)/, end)),
  );
  return get(
    db,
    `SELECT page_url, title, raw_visible_text_sha256 FROM page_content_hashes
     WHERE site_uid = :siteUid AND subject = 'site' AND observed_at < :madeAt
       AND page_url IN (SELECT value FROM json_each(:addresses))
     ORDER BY observed_at DESC LIMIT 1`,
    {
      siteUid: site.site_uid,
      madeAt,
      addresses: JSON.stringify(paths.flatMap((each) => pageAddresses(site, each))),
    },
  );
}
