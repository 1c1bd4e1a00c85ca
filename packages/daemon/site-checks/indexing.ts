import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import {
  getMetricObservation,
  upsertMetricObservation,
} from '#engine/storage/workspace/metric-observations.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import type { HttpAnswer } from '../sources/http/http-client.ts';
import type { NoIndex } from '../sources/web/find-no-index.ts';
import { turnsProgramsAway } from '../sources/web/is-page.ts';
import type { PageHead } from '../sources/web/read-head.ts';
import { searchEngineAccess } from '../sources/web/robots-access.ts';
import type { CheckHelpers } from './check-site.ts';

/** Whether search engines may list a site's home page. */
export interface Indexing {
  /** Null when it can't be told. */
  isAllowed: boolean | null;
  /** The answer with its reason, in a sentence. */
  detail: string;
}

const METRIC = 'home_page_indexable';

export function indexingOf(
  answer: HttpAnswer,
  head: PageHead,
  noIndex: NoIndex | null,
  robots: SiteFetchRow,
): Indexing {
  const { status, url } = answer;
  const access = searchEngineAccess(robots, url);
  if (!access) {
    const why = robots.http_status === null ? 'gives no answer' : `answers with HTTP ${robots.http_status}`;
    return {
      isAllowed: null,
      detail: `robots.txt ${why}, and until it can be read search engines may hold off.`,
    };
  }
  if (!access.isAllowed) {
    const { line, text } = access.rule!;
    const where = `line ${line}: "${text.slice(0, 100)}"`;
    return {
      isAllowed: false,
      detail: `robots.txt keeps search engines from reading the home page (${where}).`,
    };
  }
  if (turnsProgramsAway(answer)) {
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
  if (isElsewhere(answer)) {
    const { host } = new URL(url);
    return { isAllowed: false, detail: `The home page leads to ${host}, which search engines list instead.` };
  }
  const named = namedElsewhere(answer, head);
  if (named) {
    const detail = `The home page names ${named} as its address, which search engines mostly list instead.`;
    return { isAllowed: false, detail };
  }
  return { isAllowed: true, detail: 'Search engines may list the home page.' };
}

/** Whether the site has moved to another domain, or lost its own to somebody who sends its visitors there. */
function isElsewhere({ url, redirects }: HttpAnswer): boolean {
  const asked = normalizeDomain(redirects[0]?.url ?? url);
  const found = normalizeDomain(url);
  return asked !== found && !found.endsWith(`.${asked}`) && !asked.endsWith(`.${found}`);
}

/**
 * The host that a page names as its own, where it is found at another: mostly the one at which it was tried out. Search
 * engines go by none of several that contradict each other.
 */
function namedElsewhere({ url, redirects }: HttpAnswer, { canonicals }: PageHead): string | null {
  const own = [url, redirects[0]?.url].map(normalizeDomain);
  const named = [...new Set(canonicals.map(normalizeDomain))];
  return named.length === 1 && !own.includes(named[0]!) ? new URL(canonicals[0]!).host : null;
}

export function saveIndexing(
  site: SiteRow,
  { isAllowed, detail }: Indexing,
  { service: { stores }, runId }: Pick<CheckHelpers, 'service' | 'runId'>,
): void {
  const now = new Date();
  upsertMetricObservation(stores.workspace, {
    siteUid: site.site_uid,
    observedDate: dayOfSite(site, now),
    source: 'site',
    metricKey: METRIC,
    valueNum: isAllowed === null ? null : Number(isAllowed),
    valueText: detail,
    provenance: { at: isoUtcNow(now) },
    runId,
  });
}

/** What was last found out, and when. Null for a home page that was never seen. */
export function latestIndexing(
  workspace: WorkspaceStore,
  siteUid: string,
): (Indexing & { at: string }) | null {
  const kept = getMetricObservation(workspace, siteUid, METRIC);
  if (!kept) return null;
  const { value_num: isAllowed, value_text: detail, provenance_json } = kept;
  const { at } = safeJsonObject(provenance_json) as { at: string };
  return { isAllowed: isAllowed === null ? null : isAllowed === 1, detail: detail!, at };
}
