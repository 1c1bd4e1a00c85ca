import { getLatestResult, type PagesBefore } from '#engine/storage/control/work-order-submissions.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { checkLivePage, failureOf, LAYOUT, type LiveCheck } from '../live-checks/check-live-page.ts';
import type { ServiceContext } from '../service-context.ts';
import { presentAddresses } from '../sites/own-hosts.ts';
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

/** How a title speaks of files that fail to load, and of each kind of them. */
const SAYS_FAULTY =
  /\b(broken|missing|dead|gone|lost|back|not|fails?|404|fix|mend|repair|restore)\b|n['’]t\b/i;
const WORDS_FOR_FILES: Record<string, RegExp> = {
  image: /image|picture|photo|logo|icon|banner/i,
  stylesheet: /\bcss\b|styl(e|ing)/i,
  script: /\b((java)?scripts?|js)\b/i,
};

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
      (each) => !asked.includes(each),
    );
}

function textOf(order: WorkOrderRow): string {
  return [order.title, order.brief_md, ...acceptanceChecks(order)].join('\n');
}

/** Whether an order is to mend a dead file: it names that or, in its title, the kind. */
function isToMend(order: WorkOrderRow, { url, kind }: CanaryVerifyResult['deadAssets'][number]): boolean {
  const name = /[^/]+\.\w+$/.exec(new URL(url).pathname)?.[0];
  const isNamed = name !== undefined && textOf(order).includes(name);
  return isNamed || (SAYS_FAULTY.test(order.title) && WORDS_FOR_FILES[kind]!.test(order.title));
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
  const time = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_LOOK_MS)]);
  // Agents make orders too, and could have anybody asked.
  const mayAsk = presentAddresses(service.stores.workspace, site);
  for (const target of targetsOf(order)) {
    const url = targetAddress(site, target);
    if (url === null || placeOf(url) in before) continue;
    const page = { url, siteUrl: site.url, mayBeHidden: true, mayLeadOn: false, mayLack: () => [], mayAsk };
    const { httpStatus, checks, deadAssets } = await checkLivePage(service, page, time);
    // A silent site would be silent for each of its pages.
    if (httpStatus === null) break;
    const failed = checks.flatMap(({ name, passed }) => (passed ? [] : name));
    // What came in place of the page says nothing of it.
    if (failed.includes('fetch') || httpStatus >= 500) continue;
    // Where there was no page yet, only what comes with the layout may be missing.
    const isThere = httpStatus === 200 && !failed.includes('finalUrl');
    const dead = deadAssets.filter((asset) => !isToMend(order, asset)).map(failureOf);
    before[placeOf(url)] = [...(isThere ? failed : LAYOUT), ...dead];
  }
  return before;
}

/** A preview has its page at the same place of another host. */
function placeOf(address: string): string {
  const { path, search } = parsePageUrl(address)!;
  return path + search;
}
