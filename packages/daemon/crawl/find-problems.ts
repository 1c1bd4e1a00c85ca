import type { FindingInput } from '#engine/storage/workspace/crawl-findings.ts';
import { cutText } from '#shared/cut-text.ts';
import { pageKey, withoutIndexFile } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { formatInt, plural } from '#shared/plain-number.ts';
import { noIndexInWords } from '../sources/web/find-no-index.ts';
import type { CrawledPage, CrawledSite } from './crawler.ts';
import type { HiddenPage } from './hidden-pages.ts';
import type { KnownAddress, KnownAddresses } from './known-addresses.ts';
import type { SearchedPages } from './searched-pages.ts';

/** The problems that a crawl looks for, in the order in which they are told. Titles hold for each page that has it. */
const RULES = {
  not_secure: ['high', 'The page is served without encryption'],
  server_error: ['high', 'The page answers with an error'],
  noindex: ['high', 'The page asks search engines to leave it out'],
  broken_link: ['medium', 'A link leads to a page that no longer exists'],
  missing_title: ['medium', 'The page has no title'],
  duplicate_title: ['medium', 'Several pages have the same title'],
  scripted_text: ['medium', 'Much of the page is there only once scripts have run'],
  scripted_head: ['medium', 'Scripts tell search engines something else than the page itself'],
  missing_description: ['low', 'The page has no description'],
  redirect_chain: ['low', 'A link goes through several redirects'],
} as const satisfies Record<string, [FindingInput['severity'], string]>;

const LONGEST_QUOTE = 120;
const MOST_NAMED = 10;
/** How the further pages of a list are called: "/blog/page/2/", "/blog/p2" or "/blog/2". */
const LATER_PATH = /(?<=\/)((comment-)?page[-/]?\d+|p\d+|\d{1,2})\/?(?=\?|$)/i;
/** Others are called "/blog/?paged=2". But "/?page_id=2" is a page of its own. */
const LATER_QUERY = /(?<=[?&])([\w-]*page(d|n\w+|-\w+)?|pg|offset|(limit)?start)=\d+(?=&|$)/i;

/** What is wrong with the pages that a crawl read, one finding for each page and problem. */
export function findProblems(
  { pages, addresses }: CrawledSite,
  hidden: readonly HiddenPage[],
): FindingInput[] {
  const listed = pages.filter(({ noIndex }) => noIndex === null);
  const titles = Map.groupBy(listed, ({ title }) => title);
  return [
    ...pages.flatMap(ownProblems),
    ...[...titles].flatMap(([title, sharing]) => (title === null ? [] : sharedTitle(title, sharing))),
    ...serverErrors(addresses),
    ...hidden.flatMap(unlisted),
    ...linkProblems(pages, addresses),
  ];
}

function ownProblems({ url, title, hasDescription, noIndex, gap, isUnseen }: CrawledPage): FindingInput[] {
  const found: FindingInput[] = [];
  if (url.startsWith('http:')) {
    found.push(finding('not_secure', url, 'Browsers warn visitors of it. It should redirect to https.'));
  }
  // No search shows what a page says of itself that is to be left out.
  const isShown = noIndex === null && !isUnseen;
  if (isShown && title === null) found.push(finding('missing_title', url, 'Search engines make one up.'));
  if (isShown && !hasDescription)
    found.push(finding('missing_description', url, 'Search engines choose a part of its text.'));
  if (gap?.words) {
    const { scripted, shown } = gap.words;
    const detail = `${formatInt(scripted)} of its ${formatInt(shown)} words are missing from its HTML, which is all that most AI crawlers read.`;
    found.push(finding('scripted_text', url, detail, gap.words));
  }
  if (gap && gap.changed.length > 0) {
    const what = gap.changed.map((field) => (field === 'title' ? 'title' : 'canonical address'));
    found.push(
      finding('scripted_head', url, `Scripts change its ${what.join(' and its ')}.`, { fields: gap.changed }),
    );
  }
  return found;
}

/**
 * Pages that name one address as their own are one page, and so are a folder and its index file, and the further pages of
 * a list and its first.
 */
function sharedTitle(fullTitle: string, sharing: readonly CrawledPage[]): FindingInput[] {
  const ownAddress = ({ canonical, url }: CrawledPage) => canonical ?? url;
  const spellings = Map.groupBy(sharing, (page) => {
    const address = ownAddress(page).replace(LATER_PATH, '');
    const first = LATER_QUERY.test(address) ? address.replace(/\?.*/, '') : address;
    return pageKey(withoutIndexFile(first));
  });
  if (spellings.size === 1) return [];
  const pages = [...spellings.values()].map(([first]) => first!);
  const addresses = pages.map(ownAddress);
  const title = cutText(fullTitle, LONGEST_QUOTE);
  return pages.map(({ url }, index) => {
    const others = addresses.toSpliced(index, 1);
    const evidence = { title, others: others.slice(0, MOST_NAMED) };
    return finding('duplicate_title', url, `“${title}” is also the title of ${named(others)}.`, evidence);
  });
}

/**
 * Whether an earlier problem of a page that was read again rests on what this crawl didn't see: what scripts make of
 * the page, or another page, which a crawl that ended early didn't get to. That is where a link leads, or who else has
 * its title.
 */
export function mayStillHold(
  { pageUrl, evidence = {} }: FindingInput,
  { pages, addresses, isWhole, searched }: CrawledSite & { searched: Pick<SearchedPages, 'isWholeYear'> },
): boolean {
  const place = pages.findIndex(({ url }) => url === pageUrl);
  if (place < 0) return false;
  const {
    rule,
    links = [],
    others = [],
    title,
  } = evidence as Record<'links' | 'others', string[]> & Record<'rule' | 'title', string>;
  // Google may have told of clicks that aren't stored, and not have answered this time.
  if (rule === 'noindex') return !searched.isWholeYear && pages[place]!.noIndex !== null;
  if (restsOnScripts(rule, pages[place]!)) return true;
  if (isWhole) return false;
  const isSameTitle = title === cutText(pages[place]!.title ?? '', LONGEST_QUOTE);
  return (
    links.some((url) => addresses.isOpenLink(url, place)) ||
    (isSameTitle && others.some((url) => addresses.mayBeAsBefore(url, false)))
  );
}

function restsOnScripts(rule: string, { isUnseen, title, hasDescription }: CrawledPage): boolean {
  if (!isUnseen) return false;
  if (rule === 'missing_description') return !hasDescription;
  if (rule === 'missing_title' || rule === 'duplicate_title') return title === null;
  return rule === 'scripted_text' || rule === 'scripted_head';
}

function serverErrors(addresses: KnownAddresses): FindingInput[] {
  return [...addresses.all]
    .filter(({ status }) => status !== null && status >= 500)
    .map(({ url, status }) => finding('server_error', url, `It answers with HTTP ${status}.`, { status }));
}

/** Those to which nobody comes ask it on purpose, such as a cart, and so do those that name another page as their own. */
function unlisted({ key, url, canonical, noIndex, clicks }: HiddenPage): FindingInput[] {
  if (clicks === 0 || pageKey(canonical ?? url) !== key) return [];
  const found = `Within a year, searches brought it ${plural(clicks, 'click')}.`;
  return [finding('noindex', url, `${noIndexInWords(noIndex)} ${found}`, { ...noIndex })];
}

function linkProblems(pages: readonly CrawledPage[], addresses: KnownAddresses): FindingInput[] {
  const broken = new Map<number, string[]>();
  const chained = new Map<number, string[]>();
  for (const address of addresses.all) {
    const ending = addresses.endOf(address);
    if (!ending) continue;
    const isGone = ending.end.status === 404 || ending.end.status === 410;
    if (isGone) note(broken, address);
    else if (ending.redirects > 1) note(chained, address);
  }
  const told = (rule: keyof typeof RULES, links: Map<number, string[]>) =>
    [...links].map(([place, to]) =>
      finding(rule, pages[place]!.url, `It links to ${named(to)}.`, { links: to.slice(0, MOST_NAMED) }),
    );
  return [...told('broken_link', broken), ...told('redirect_chain', chained)];
}

function note(links: Map<number, string[]>, { url, linkedFrom }: KnownAddress): void {
  for (const place of linkedFrom) links.getOrInsertComputed(place, () => []).push(url);
}

function named([first, ...others]: readonly string[]): string {
  const page = parsePageUrl(first);
  const path = cutText(page ? page.path + page.search : first!, LONGEST_QUOTE);
  return others.length === 0 ? path : `${path} and ${formatInt(others.length)} more`;
}

function finding(
  rule: keyof typeof RULES,
  pageUrl: string,
  detail: string,
  evidence: Record<string, unknown> = {},
): FindingInput {
  const [severity, title] = RULES[rule];
  return { pageUrl, severity, title, detail, evidence: { rule, ...evidence } };
}
