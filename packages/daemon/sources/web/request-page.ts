import { normalizeDomain } from '#shared/canonical-text.ts';
import type { HttpAnswer, HttpClient } from '../http/http-client.ts';
import type { CrawlerRules } from './crawler-rules.ts';

const TIMEOUT_MS = 20_000;
/** Search engines don't read more of a page either. */
export const MAX_PAGE_BYTES = 2_000_000;
const MOST_REDIRECTS = 5;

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
