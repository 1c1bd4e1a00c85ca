import { getLatestResult, type PagesBefore } from '#engine/storage/control/work-order-submissions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { askPage, checkLivePage, failureOf, LAYOUT } from '../../live-checks/check-live-page.ts';
import type { ServiceContext } from '../../service-context.ts';
import { presentAddresses } from '../../sites/own-hosts.ts';
import { HttpFailure } from '../../sources/http/http-failure.ts';
import { isToMend, placeOf } from '../may-lack.ts';
import { targetAddress, targetsOf } from '../targets.ts';
import { lastRead } from './standing-pages.ts';

/** An order can name thousands of pages, and its agent waits. */
const LONGEST_MS = 60_000;

/** Looks at an order's pages as they still are. What one lacked at first stands, since the work may be live by now. */
export async function lookBefore(
  service: ServiceContext,
  site: SiteRow,
  order: WorkOrderRow,
  signal: AbortSignal,
): Promise<PagesBefore> {
  const { control, workspace } = service.stores;
  const before = { ...getLatestResult(control, order.id)?.before };
  const saidBefore: Record<string, string> = {};
  const time = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]);
  // Agents make orders too, and could have anybody asked.
  const mayAsk = presentAddresses(workspace, site);
  const targets = targetsOf(order);
  for (const target of targets) {
    const url = targetAddress(site, target);
    if (url === null) continue;
    const asked = await askPage(service, url, { mayFollow: mayAsk, signal: time });
    // A silent site would be silent for each of its pages.
    if (asked instanceof HttpFailure) break;
    const read = lastRead(workspace, site, order, target);
    // Else the work may be live already.
    if (read?.title === asked.title && read.raw_visible_text_sha256 === asked.textSha256) {
      saidBefore[url] = asked.contentSha256;
    }
    if (placeOf(url) in before) continue;
    const page = { url, siteUrl: site.url, mayBeHidden: true, mayLeadOn: false, mayLack: () => [], mayAsk };
    const { checks, deadAssets } = await checkLivePage(service, { ...page, asked }, time);
    const failed = checks.flatMap(({ name, passed }) => (passed ? [] : name));
    // What came in place of the page says nothing of it.
    if (failed.includes('fetch') || asked.status >= 500) continue;
    // Where there was no page yet, only what comes with the layout may be missing.
    const isThere = asked.status === 200 && !failed.includes('finalUrl');
    const dead = deadAssets.filter((asset) => !isToMend(order, asset)).map(failureOf);
    before[placeOf(url)] = [...(isThere ? failed : LAYOUT), ...dead];
  }
  const areKnown = Object.keys(saidBefore).length === targets.length;
  return { before, saidBefore: areKnown ? saidBefore : null };
}
