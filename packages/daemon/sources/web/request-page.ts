import { normalizeDomain } from '#shared/canonical-text.ts';
import { answerText, type HttpAnswer, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';
import type { CrawlerRules } from './crawler-rules.ts';

const TIMEOUT_MS = 20_000;
/** Search engines don't read more of a page either. */
export const MAX_PAGE_BYTES = 2_000_000;
const MOST_REDIRECTS = 5;
/** Enough to see whether it is the site's own page that comes. */
export const FIRST_BYTES = 10_000;

/** Asks for one page as a crawler does. A redirect is an answer of its own: it may lead to where none is wanted. */
export function requestPage(http: HttpClient, url: string, signal: AbortSignal): Promise<HttpAnswer> {
  return http.request({
    url,
    headers: { accept: 'text/html,application/xhtml+xml,*/*;q=0.8' },
    maxRedirects: 0,
    maxBytes: MAX_PAGE_BYTES,
    tooLong: 'cut',
    timeoutMs: TIMEOUT_MS,
    tries: 2,
    signal,
  });
}

/** Statuses with which a site turns away whoever looks like a program. With 202, hosts test whether it is a browser. */
export const TURNED_AWAY: readonly number[] = [202, 401, 403, 429];

/** What stands in place of the page while a host tests for robots with HTTP 200. */
const ROBOT_TEST =
  /<title[^>]*>\s*((one moment, please|just a moment|you are being redirected)(\.{3}|…)|bot verification|making sure you(['’]|&#39;)re not a bot!)\s*<|request unsuccessful\. incapsula incident|<script[^>]* src="\/aes\.js"/i;

/** Whether a site lets no program read the page. Visitors may get in all the same. */
export function turnsProgramsAway(answer: HttpAnswer): boolean {
  const { status } = answer;
  return TURNED_AWAY.includes(status) || (status === 200 && ROBOT_TEST.test(beginningOf(answer)));
}

/** Whether an answer is a page of the site, and neither an error, a file, a test for robots nor its host's. */
export function isPage(answer: HttpAnswer): boolean {
  const { status, headers } = answer;
  const isHtml = /html|^$/i.test(headers.get('content-type') ?? '');
  return status >= 200 && status < 300 && isHtml && !turnsProgramsAway(answer) && !isHostsNotice(answer);
}

/** A title that says nothing else, since a business may sell suspended ceilings, or how a lapsed domain leads to adverts. */
const SUSPENDED =
  /<title[^>]*>\s*((this|your|the) )?((web|site|account|domain|hosting|service) ?)+(has )?((been|is|was) )?(temporarily )?(suspended|expired)[.!]?\s*([-–|][^<]*)?<|location\.href="\/lander"/i;

/** Whether visitors see what a host shows in place of a site that it has suspended, or doesn't have. */
function isHostsNotice(answer: HttpAnswer): boolean {
  return URL.parse(answer.url)?.pathname.startsWith('/cgi-sys/') || SUSPENDED.test(beginningOf(answer));
}

/** What comes in place of a page is short, and says so in its title. Pages can have megabytes. */
function beginningOf(answer: HttpAnswer): string {
  return answerText({ ...answer, body: answer.body.subarray(0, FIRST_BYTES) });
}

/** To its visitors a suspended site is gone, although its host answers them. */
export function assertNotSuspended(answer: HttpAnswer): HttpAnswer {
  if (!isHostsNotice(answer)) return answer;
  throw new HttpFailure('suspended', new URL(answer.redirects[0]?.url ?? answer.url).host);
}

/**
 * A page of somebody else's, wherever its own site has moved it. Null when a step leads to where crawlers aren't
 * wanted, or may not be. A redirect to another site is the answer itself.
 */
export async function visitPage(
  http: HttpClient,
  rules: CrawlerRules,
  address: string,
  signal: AbortSignal,
): Promise<HttpAnswer | null> {
  let url = address;
  for (let redirects = 0; ; redirects += 1) {
    if ((await rules.allows(url)) !== true) return null;
    const answer = await requestPage(http, url, signal);
    const { status, headers } = answer;
    const location = status >= 300 && status < 400 ? headers.get('location') : null;
    const target = location === null ? null : URL.parse(location, url);
    const isSameSite = target && normalizeDomain(target.href) === normalizeDomain(url);
    if (!isSameSite || redirects === MOST_REDIRECTS) return answer;
    url = target.href;
  }
}
