/*
 * Requests one file of a site and stores exactly one row for the attempt, whether it brought
 * content, another status, a refusal or an HttpFailure. What the file means is left to the
 * caller's reader, whose findings are merged into that row. Errors of other kinds are thrown on,
 * and nothing is stored.
 */
import {
  addSiteFetch,
  type SiteFetchInput,
  type SiteFetchRow,
  type SiteFetchTarget,
} from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import type { HttpAnswer, HttpRequest } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { turnsProgramsAway } from '../sources/web/is-page.ts';

const TIMEOUT_MS = 15_000;

/** What is kept of a file besides where it came from. */
export type Content = Pick<SiteFetchInput, 'body' | 'urlCount' | 'error'>;

/** Fetches one of the files that a site keeps for crawlers, and stores what came of it. */
export async function fetchSiteFile(
  { http, stores }: ServiceContext,
  { site_uid: siteUid }: SiteRow,
  target: SiteFetchTarget,
  request: HttpRequest & { url: string },
  read: (answer: HttpAnswer) => Content | Promise<Content>,
): Promise<SiteFetchRow> {
  const keep = (found: Partial<SiteFetchInput>) => {
    const fetchedAt = isoUtcNow();
    return addSiteFetch(stores.workspace, { siteUid, target, url: request.url, fetchedAt, ...found });
  };
  try {
    // The caller's request is spread last, so it can replace these defaults.
    const answer = await http.request({ timeoutMs: TIMEOUT_MS, tries: 2, tooLong: 'cut', ...request });
    const { status: httpStatus, url: finalUrl } = answer;
    if (turnsProgramsAway(answer)) return keep({ httpStatus, finalUrl, error: 'turned_away' });
    // A 404 is stored with its status alone: spreading false adds nothing, and the reader isn't
    // called. Awaiting it here lets the catch below see its failures too.
    return keep({ httpStatus, finalUrl, ...(httpStatus === 200 && (await read(answer))) });
  } catch (error) {
    if (error instanceof HttpFailure) return keep({ error: error.reason });
    throw error;
  }
}
