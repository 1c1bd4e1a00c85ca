import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { pageKey } from '#shared/page-address.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { Slots } from '../jobs/slots.ts';
import type { ServiceContext } from '../service-context.ts';
import {
  answerText,
  type HttpAnswer,
  type HttpClient,
  type HttpRequest,
} from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { findNoIndex, noIndexInWords } from '../sources/web/find-no-index.ts';
import { isFile, isHostsNotice, turnsProgramsAway } from '../sources/web/is-page.ts';
import { MAX_PAGE_BYTES } from '../sources/web/request-page.ts';
import { aiCrawlerAccess } from '../sources/web/robots-access.ts';
import { MOST_ROBOTS_BYTES } from '../sources/web/robots-txt.ts';
import type { Asset, LivePage } from './read-live-page.ts';

/** What the check asks of a page, but for what it lacked before its Work Order. */
export const CANARY_RULES = { requireHttp200: true, maxRedirects: 1, requireRawHtmlText: true };

/** The checks for what comes with a site's layout, if it has that at all. */
export const LAYOUT: readonly CanaryCheck[] = ['navPresent', 'ctaPresent', 'canonicalValid', 'jsonLdValid'];

export interface LiveCheck {
  url: string;
  /** The site's own address, to which the page may call itself to belong. */
  siteUrl: string;
  expectedH1?: string | undefined;
  expectedCanonical?: string | undefined;
  /** It may ask search engines to leave it out, as previews do. */
  mayBeHidden: boolean;
  /** It may have given way to another page of its site, other than the home page. */
  mayLeadOn: boolean;
  /**
   * What the page at an address can do without: checks by their names, and files by how they fail (`failureOf`). When left
   * out, the checks of the layout.
   */
  mayLack?: ((address: string) => readonly string[]) | undefined;
  /** Which addresses may be asked for the page and what it shows. All when left out. */
  mayAsk?: ((address: string) => boolean) | undefined;
  /** The page, where it has been asked for already. */
  asked?: AskedPage;
}

type AskedPage = HttpAnswer & LivePage;

type Result = Omit<CanaryVerifyResult, 'scheduledInspectionId' | 'scheduledInspectionDueAt'>;
type Check = Result['checks'][number];
type DeadAsset = Result['deadAssets'][number];
type Limits = Pick<HttpRequest, 'mayFollow' | 'signal'>;

/** Fewer words than a heading and a sentence or two are what a page shows that needs its scripts. */
const LEAST_WORDS = 25;
const MOST_ASSETS = 40;
const MOST_NAMED = 3;
/** What follows their names is only their version, while a program's query tells which picture it makes. */
const VERSIONED = /\.(css|m?js|png|jpe?g|gif|svg|webp|avif)$/i;
/** Of a long path, its end tells which file it is. */
const LONGEST_PATH = 60;
/** What is for programs has nothing else of what a page has. */
const CHECKS_OF_FILES: readonly string[] = ['httpStatusOk', 'finalUrl'] satisfies CanaryCheck[];
/** Somebody waits for the answer, which has a minute to come. */
const TIMEOUT_MS = 20_000;
const ASSET_TIMEOUT_MS = 5_000;

/** Looks at one page as a visitor's browser and a search engine get it. */
export async function checkLivePage(
  service: ServiceContext,
  { url, siteUrl, expectedH1, expectedCanonical, mayBeHidden, mayLeadOn, mayLack, mayAsk, asked }: LiveCheck,
  signal?: AbortSignal,
): Promise<Result> {
  const checkedAtUtc = isoUtcNow();
  const limits = { mayFollow: mayAsk, signal };
  const answer = asked ?? (await askPage(service, url, limits));
  if (answer instanceof HttpFailure) return { ...unanswered(url, answer.message), checkedAtUtc };
  const assets = mayAsk ? answer.assets.filter((asset) => mayAsk(asset.url)) : answer.assets;
  const [deadAssets, robots] = await Promise.all([
    findDeadAssets(service.http, assets, limits),
    readRobots(service.http, answer.url, limits),
  ]);
  const { h1, canonical, wordCount, hasNav, hasCta, jsonLdTypes, isDataSound } = answer;
  const hops = answer.redirects.length;
  const canonicalValid = canonical !== null && isOwn(canonical, [answer.url, siteUrl]);
  // An error page mostly asks to be left out, and says nothing of the page in whose place it came.
  const noIndex = answer.status >= 400 ? null : findNoIndex(answer, answer.headers, new Date());
  // "/index.html" is the home page too, as it says itself.
  const gaveWay = hostOf(url) === hostOf(answer.url) && pathOf(canonical ?? answer.url) !== pathOf(siteUrl);
  const rawHtmlTextOk = wordCount >= LEAST_WORDS;
  const spared = mayLack?.(answer.url) ?? LAYOUT;
  const newlyDead = deadAssets.filter((asset) => !spared.includes(failureOf(asset)));
  // What is there has to be right, whatever the page can do without.
  const part = (name: CanaryCheck, passed: boolean, detail: string, isMissing = !passed) =>
    isMissing && spared.includes(name) ? [] : [check(name, passed, detail)];
  const checks = [
    check('httpStatusOk', answer.status === 200, `HTTP ${answer.status}`),
    ...part('redirectHopsOk', hops <= CANARY_RULES.maxRedirects, `${hops} redirects`),
    check('finalUrl', pageKey(url) === pageKey(answer.url) || (mayLeadOn && gaveWay), answer.url),
    ...part('h1Present', h1 !== null, h1 ?? 'No main heading'),
    ...part('navPresent', hasNav, hasNav ? 'Found' : 'No navigation'),
    ...part('ctaPresent', hasCta, hasCta ? 'Found' : 'Nothing to call, write to, fill in or order by'),
    ...part('rawHtmlTextOk', rawHtmlTextOk, `${wordCount} words without scripts`),
    ...part('canonicalValid', canonicalValid, canonical ?? 'No canonical address', canonical === null),
    ...part(
      'jsonLdValid',
      isDataSound && jsonLdTypes.length > 0,
      isDataSound ? jsonLdTypes.join(', ') || 'No structured data' : 'Structured data that can’t be read',
      isDataSound && jsonLdTypes.length === 0,
    ),
    check(
      'deadAssetsOk',
      newlyDead.length === 0,
      deadInWords(newlyDead, deadAssets.length, assets.length, answer.url),
    ),
    check(
      'robotsAiCrawlersOk',
      robots !== null && (mayBeHidden || !noIndex),
      noIndex ? noIndexInWords(noIndex) : robots ? `${robots.length} shut out` : 'No robots rules read',
    ),
    ...(expectedH1 === undefined
      ? []
      : [check('expectedH1', sameText(h1, expectedH1), h1 ?? 'No main heading')]),
    ...(expectedCanonical === undefined
      ? []
      : [
          check(
            'expectedCanonical',
            canonical !== null && URL.parse(expectedCanonical, siteUrl)?.href === canonical,
            canonical ?? 'No canonical address',
          ),
        ]),
  ].filter(({ name }) => !isForPrograms(url) || CHECKS_OF_FILES.includes(name));
  // Many sites answer for what they don't have with their home page, or with one that says so.
  if (isForPrograms(url) && answer.status === 200 && !isFile(answer)) {
    checks.push(check('fetch', false, 'It is empty, or a web page came in its place'));
  } else if (turnsProgramsAway(answer) || isHostsNotice(answer)) {
    checks.push(check('fetch', false, 'A notice of its host or a test for robots came in its place'));
  }
  return {
    url,
    finalUrl: answer.url,
    checkedAtUtc,
    passed: checks.every(({ passed }) => passed),
    httpStatus: answer.status,
    redirectHops: hops,
    hasH1: h1 !== null,
    hasNav,
    hasCta,
    rawHtmlTextOk,
    canonicalUrl: canonical,
    canonicalValid,
    jsonLdTypes,
    deadAssets,
    robotsAiBlocked: robots ?? [],
    checks,
  };
}

/** Asks for a page, and for nothing that it shows. */
export async function askPage(
  { http, storeWork }: ServiceContext,
  url: string,
  limits: Limits,
): Promise<AskedPage | HttpFailure> {
  try {
    const answer = await http.request({
      url,
      tries: 2,
      timeoutMs: TIMEOUT_MS,
      maxBytes: MAX_PAGE_BYTES,
      tooLong: 'cut',
      ...limits,
    });
    const page = await storeWork.read('readLivePage', { html: answerText(answer), address: answer.url });
    return { ...answer, ...page };
  } catch (error) {
    if (error instanceof HttpFailure) return error;
    throw error;
  }
}

/** Which file fails, on whatever host, and how: one that was only slow before the release may be gone since. */
export function failureOf({ url, status }: DeadAsset): string {
  const { pathname, search } = new URL(url);
  return `${status} ${pathname}${VERSIONED.test(pathname) ? '' : search}`;
}

/** Whether an address is that of a sitemap, a robots.txt or the like, which nobody searches for. */
export function isForPrograms(address: string): boolean {
  return /\.(xml|txt)$/i.test(URL.parse(address)?.pathname ?? '');
}

function check(name: CanaryCheck, passed: boolean, detail: string): Check {
  return { name, passed, detail };
}

function unanswered(url: string, why: string): Omit<Result, 'checkedAtUtc'> {
  return {
    url,
    finalUrl: null,
    passed: false,
    httpStatus: null,
    redirectHops: 0,
    hasH1: false,
    hasNav: false,
    hasCta: false,
    rawHtmlTextOk: false,
    canonicalUrl: null,
    canonicalValid: false,
    jsonLdTypes: [],
    deadAssets: [],
    robotsAiBlocked: [],
    checks: [check('fetch', false, why)],
  };
}

async function findDeadAssets(http: HttpClient, assets: Asset[], limits: Limits): Promise<DeadAsset[]> {
  const slots = new Slots(8);
  const looked = assets.slice(0, MOST_ASSETS).map(({ url, kind }) =>
    slots.take(async () => {
      try {
        const { status } = await http.request({
          url,
          tooLong: 'cut',
          maxBytes: 1024,
          timeoutMs: ASSET_TIMEOUT_MS,
          ...limits,
        });
        return status < 400 ? [] : [{ url, kind, status }];
      } catch (error) {
        if (!(error instanceof HttpFailure)) throw error;
        return [{ url, kind, status: null, error: error.message }];
      }
    }),
  );
  return (await Promise.all(looked)).flat();
}

/** Names them without their queries, which can hold a key, and those on the page's own host by their path alone. */
function deadInWords(newlyDead: DeadAsset[], dead: number, outOf: number, page: string): string {
  const named = newlyDead.slice(0, MOST_NAMED).map(({ url, status }) => {
    const { host, pathname } = new URL(url);
    const path = pathname.length > LONGEST_PATH ? `…${pathname.slice(1 - LONGEST_PATH)}` : pathname;
    const where = host === new URL(page).host ? path : host + path;
    return `${where} (${status === null ? 'no answer' : `HTTP ${status}`})`;
  });
  if (newlyDead.length > MOST_NAMED) named.push(`${newlyDead.length - MOST_NAMED} more`);
  if (dead > newlyDead.length) named.push(`${dead - newlyDead.length} as before`);
  return [`${dead} of ${outOf} failed`, named.join(', ')].filter(Boolean).join(': ');
}

/** The AI crawlers that are kept from the page, or null while nobody can know. */
async function readRobots(http: HttpClient, page: string, limits: Limits): Promise<string[] | null> {
  try {
    const { status, body } = await http.request({
      url: new URL('/robots.txt', page).href,
      maxBytes: MOST_ROBOTS_BYTES,
      tooLong: 'cut',
      timeoutMs: TIMEOUT_MS,
      ...limits,
    });
    const access = aiCrawlerAccess({ http_status: status, body: body.toString(), error: null }, page);
    if (access.some(({ allowed }) => allowed === null)) return null;
    return access.filter(({ allowed }) => !allowed).map(({ bot }) => bot);
  } catch (error) {
    if (error instanceof HttpFailure) return null;
    throw error;
  }
}

function isOwn(address: string, others: string[]): boolean {
  return others.some((other) => hostOf(other) === hostOf(address));
}

function pathOf(address: string): string | undefined {
  return parsePageUrl(address)?.path;
}

function hostOf(address: string): string {
  return (URL.parse(address)?.host ?? '').replace(/^www\./, '');
}

function sameText(found: string | null, expected: string): boolean {
  const plain = (text: string) => text.normalize('NFKC').replaceAll(/\s+/g, ' ').trim().toLowerCase();
  return found !== null && plain(found) === plain(expected);
}
