import { getLatestResult, type PagesBefore } from '#engine/storage/control/work-order-submissions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { pageKey } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { checkLivePage, LAYOUT, type LiveCheck } from '../live-checks/check-live-page.ts';
import type { ServiceContext } from '../service-context.ts';
import { acceptanceChecks } from './add-work-order.ts';
import { targetAddress, targetsOf } from './targets.ts';

/**
 * How an order speaks of what many a page does without. "A heading for the prices" is not the page's own, "the
 * heading on the page" is there already, and "schema therapy" is what psychologists offer.
 */
const WORDS_FOR: Partial<Record<CanaryCheck, RegExp>> = {
  h1Present:
    /\bh1s?\b|\b(main|missing|no|needs a|page a) heading\b|\ba( \w+)? head(ing|line) (at the top of|for|on|to) (the|this|our)( \w+)? page\b/i,
  rawHtmlTextOk: /\b(from|once|without) (java)?scripts?\b/i,
  canonicalValid: /canonical/i,
  jsonLdValid:
    /structured data|schema(?! therap)|json[- ]?ld|rich (result|snippet)|(business|faq|google) markup/i,
};
/** How an order begins to tell what is to go, or to stay as it is. */
const GOES_OR_STAYS = String.raw`remove|delete|take out|keep|leave|preserve|no changes? to|without \w+ing|(don['’]t|do not) (change|remove|touch)`;
/** Either isn't asked for, up to where the order tells of something else. */
const NOT_ASKED_FOR = new RegExp(
  String.raw`\b(${GOES_OR_STAYS})\b((?!\b(${GOES_OR_STAYS}|add|but|from)\b)[^.;\n])*`,
  'gi',
);

/** An order can name thousands of pages, and its agent waits. */
const LONGEST_LOOK_MS = 60_000;

/**
 * The checks for what an order's pages have to show, also where they never had it. Only its title tells: its brief and
 * its checks mostly name such things to say that they are to stay.
 */
export function askedFor({ title }: WorkOrderRow): string[] {
  return namedIn(title.replaceAll(NOT_ASKED_FOR, ''));
}

/**
 * What each page of an order can do without: what it lacked before, and what the order has removed. Where nobody knows
 * what it lacked, all but its text.
 */
export function mayLack(order: WorkOrderRow, before: PagesBefore = {}): LiveCheck['mayLack'] {
  const asked = askedFor(order);
  const notAsked = textOf(order).match(NOT_ASKED_FOR) ?? [];
  const removed = namedIn(notAsked.filter((each) => /^(remove|delete|take)/i.test(each)).join('\n'));
  return (address) =>
    [...(before[placeOf(address)] ?? [...LAYOUT, 'h1Present']), ...removed].filter(
      (check) => !asked.includes(check),
    );
}

function textOf(order: WorkOrderRow): string {
  return [order.title, order.brief_md, ...acceptanceChecks(order)].join('\n');
}

function namedIn(text: string): string[] {
  return Object.entries(WORDS_FOR).flatMap(([check, words]) => (words.test(text) ? check : []));
}

/** Looks at an order's pages as they still are. What an earlier look found stands, since the work may be live by now. */
export async function lookBefore(
  service: ServiceContext,
  site: SiteRow,
  order: WorkOrderRow,
  signal: AbortSignal,
): Promise<PagesBefore> {
  const before = { ...getLatestResult(service.stores.control, order.id)?.before };
  const end = performance.now() + LONGEST_LOOK_MS;
  for (const target of targetsOf(order)) {
    if (performance.now() > end) break;
    const url = targetAddress(site, target);
    if (url === null || placeOf(url) in before) continue;
    // The page itself, and nothing that it shows or leads to.
    const mayAsk = (address: string) => pageKey(address) === pageKey(url);
    const page = { url, siteUrl: site.url, mayBeHidden: true, mayLeadOn: false, mayLack: () => [], mayAsk };
    const { httpStatus, checks } = await checkLivePage(service, page, signal);
    // A silent site would be silent for each of its pages.
    if (httpStatus === null) break;
    const failed = checks.flatMap(({ name, passed }) => (passed ? [] : name));
    // What came in place of the page says nothing of it.
    if (failed.includes('fetch') || httpStatus >= 500) continue;
    // Where there was no page yet, only what comes with the layout may be missing.
    before[placeOf(url)] = httpStatus === 200 ? failed : LAYOUT;
  }
  return before;
}

/** A preview has its page at the same place of another host. */
function placeOf(address: string): string {
  const { path, search } = parsePageUrl(address)!;
  return path + search;
}
