import { recordSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { VANTAGE } from './own-connection.ts';

const TIMEOUT_MS = 20_000;
/** Search engines don't read more of a page either. */
const MAX_BYTES = 2_000_000;
/** As many as Google follows. */
const MAX_REDIRECTS = 10;

/** Asks for a site's home page, and stores whether and how it answered. */
export async function fetchHomePage(
  { http, stores, clock }: ServiceContext,
  { site_uid: siteUid, url }: SiteRow,
  signal: AbortSignal,
): Promise<HttpAnswer | HttpFailure> {
  const began = performance.now();
  const answer = await http
    .request({
      url,
      headers: { accept: 'text/html,application/xhtml+xml,*/*;q=0.8' },
      maxBytes: MAX_BYTES,
      tooLong: 'cut',
      maxRedirects: MAX_REDIRECTS,
      timeoutMs: TIMEOUT_MS,
      tries: 2,
      signal,
    })
    .catch((error) => {
      if (error instanceof HttpFailure) return error;
      throw error;
    });
  const check = {
    siteUid,
    checkedAt: isoUtcNow(clock.now()),
    vantage: VANTAGE,
    elapsedMs: Math.round(performance.now() - began),
  };
  if (answer instanceof HttpFailure) {
    recordSiteCheck(stores.workspace, { ...check, outcome: answer.reason, detail: answer.message });
  } else {
    const { status: httpStatus, url: finalUrl } = answer;
    const outcome = httpStatus < 400 ? 'ok' : 'http_status';
    recordSiteCheck(stores.workspace, { ...check, outcome, httpStatus, finalUrl });
  }
  return answer;
}
