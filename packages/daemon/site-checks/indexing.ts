import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import type { NoIndex } from './find-no-index.ts';
import { searchEngineAccess } from './robots-access.ts';

/** Whether search engines may list a site's home page. */
export interface Indexing {
  /** Null when it can't be told. */
  isAllowed: boolean | null;
  /** The answer with its reason, in a sentence. */
  detail: string;
}

/** Statuses with which a site turns away whoever looks like a program. */
export const TURNED_AWAY: readonly number[] = [401, 403, 429];

export function indexingOf(
  { status, url }: HttpAnswer,
  noIndex: NoIndex | null,
  robots: SiteFetchRow,
): Indexing {
  const access = searchEngineAccess(robots, url);
  if (!access) {
    const why =
      robots.http_status === null
        ? `gives no answer (${robots.error})`
        : `answers with HTTP ${robots.http_status}`;
    return {
      isAllowed: null,
      detail: `robots.txt ${why}, and until it can be read search engines may hold off.`,
    };
  }
  if (!access.isAllowed) {
    return {
      isAllowed: false,
      detail: `robots.txt keeps search engines from reading the home page ("${access.rule}").`,
    };
  }
  if (TURNED_AWAY.includes(status)) {
    return {
      isAllowed: null,
      detail: `The site turned this check away (HTTP ${status}), so it can't be told.`,
    };
  }
  if (status >= 400) {
    return { isAllowed: false, detail: `Search engines leave out a page that answers with HTTP ${status}.` };
  }
  if (noIndex) {
    const where = noIndex.where === 'page' ? 'The home page' : 'The header X-Robots-Tag of the home page';
    return { isAllowed: false, detail: `${where} asks search engines to leave it out ("${noIndex.says}").` };
  }
  return { isAllowed: true, detail: 'Search engines may list the home page.' };
}
