/*
 * Asks a site for its home page and turns whatever comes back into a record of whether and how it
 * answered. An HttpFailure travels as a returned value, so an unreachable site gets a record like
 * any other; other errors are thrown on and leave none. Asking is kept apart from storing, so an
 * address can be tried out without adding a check for the site.
 */
import { addSiteCheck, type SiteCheckInput } from '#engine/storage/workspace/site-checks.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { assertNotSuspended } from '../sources/web/is-page.ts';
import { VANTAGE } from './own-connection.ts';

const TIMEOUT_MS = 20_000;
/** Search engines don't read more of a page either. */
const MAX_BYTES = 2_000_000;
/** Google follows as many. */
const MAX_REDIRECTS = 10;

export interface HomePage {
  answer: HttpAnswer | HttpFailure;
  /** Whether and how the site answered. */
  check: SiteCheckInput;
}

/** Asks for a site's home page, and stores whether and how it answered. */
export async function fetchHomePage(
  service: ServiceContext,
  site: SiteRow,
  signal: AbortSignal,
): Promise<HttpAnswer | HttpFailure> {
  const { answer, check } = await askForHomePage(service, site, signal, MAX_BYTES);
  addSiteCheck(service.stores.workspace, check);
  return answer;
}

export async function askForHomePage(
  { http }: Pick<ServiceContext, 'http'>,
  { site_uid: siteUid, url }: SiteRow,
  signal: AbortSignal,
  maxBytes: number,
): Promise<HomePage> {
  // A clock that only runs forward, so setting the computer's time can't distort the duration. It
  // covers the whole request, a second try included.
  const began = performance.now();
  const answer = await http
    .request({
      url,
      headers: { accept: 'text/html,application/xhtml+xml,*/*;q=0.8' },
      maxBytes,
      tooLong: 'cut',
      maxRedirects: MAX_REDIRECTS,
      timeoutMs: TIMEOUT_MS,
      tries: 2,
      signal,
    })
    .then(assertNotSuspended)
    .catch((error) => {
      // Standing last in the chain, this also catches an HttpFailure thrown by the look for a
      // suspended site.
      if (error instanceof HttpFailure) return error;
      throw error;
    });
  const check = {
    siteUid,
    checkedAt: isoUtcNow(),
    vantage: VANTAGE,
    elapsedMs: Math.round(performance.now() - began),
  };
  if (answer instanceof HttpFailure) {
    const { reason, message: detail } = answer;
    // The database has no word of its own for it.
    const outcome = reason === 'suspended' ? 'network_error' : reason;
    return { answer, check: { ...check, outcome, detail } };
  }
  const { status: httpStatus, url: finalUrl } = answer;
  // A 404 gives 'http_status', which still counts as an answer wherever the checks are searched
  // for one.
  const outcome = httpStatus < 400 ? 'ok' : 'http_status';
  return { answer, check: { ...check, outcome, httpStatus, finalUrl } };
}
