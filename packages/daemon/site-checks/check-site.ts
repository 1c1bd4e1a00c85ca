import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import { clearSiteUnreachable, recordSiteUnreachable } from '#engine/storage/workspace/site-unreachable.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import type { Missing } from '../missing/missing.ts';
import { answerText, type HttpAnswer } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { findNoIndex } from '../sources/web/find-no-index.ts';
import { isPage } from '../sources/web/is-page.ts';
import { readHead } from '../sources/web/read-head.ts';
import { robotsInForce } from '../sources/web/robots-access.ts';
import { MOST_ROBOTS_BYTES } from '../sources/web/robots-txt.ts';
import { certificateProblem, checkCertificate } from './check-certificate.ts';
import { checkSitemaps, sitemapsInWords } from './check-sitemaps.ts';
import { correctAddress } from './correct-address.ts';
import { fetchHomePage } from './fetch-home-page.ts';
import { fetchSiteFile } from './fetch-site-file.ts';
import { indexingOf, saveIndexing } from './indexing.ts';
import { isOnline, offline } from './own-connection.ts';
import { saveFindings } from './save-findings.ts';
import { saveSiteIcon } from './site-icon.ts';

/** What a look at a site itself found, for which nobody has to sign in anywhere. */
export interface CheckedSite {
  /** As it is stored now: its address may have been corrected. */
  site: SiteRow;
  httpStatus: number | null;
  /** Why there was no home page to look at. */
  failure: Missing | null;
  /** What the site said, as far as it matters. The same from day to day while the site is. */
  evidence: object;
}

export interface CheckHelpers extends Pick<JobHelpers, 'service' | 'signal'> {
  /** The collection run that it is part of, which has to be one of this site. Null when it belongs to none. */
  runId: number | null;
}

/**
 * Looks at a site's home page and at what it keeps for crawlers, and stores what there is to see. Throws when this
 * computer is offline, which says nothing about the site.
 */
export async function checkSite(site: SiteRow, helpers: CheckHelpers): Promise<CheckedSite> {
  const answer = await fetchHomePage(helpers.service, site, helpers.signal);
  if (answer instanceof HttpFailure) {
    const corrected = await correctAddress(site, answer, helpers);
    return corrected ? checkSite(corrected, helpers) : noAnswer(site, answer, helpers);
  }
  return answer.status < 500 ? lookAround(site, answer, helpers) : outOfOrder(site, answer, helpers);
}

async function lookAround(site: SiteRow, answer: HttpAnswer, helpers: CheckHelpers): Promise<CheckedSite> {
  const { service, signal, runId } = helpers;
  const { workspace } = service.stores;
  const { status, url, redirects, headers } = answer;
  clearSiteUnreachable(workspace, site.site_uid, isoUtcNow());
  const head = readHead(answerText(answer), url);
  // What a site sends in place of the page, to a program that it turns away, is mostly to be left out itself.
  const noIndex = isPage(answer) ? findNoIndex(head, headers, new Date()) : null;
  saveFindings(workspace, site, answer, noIndex, runId);

  const secure = [url, site.url].find((address) => address.startsWith('https:'));
  const [{ robots, sitemaps, isNamed }, certificate] = await Promise.all([
    checkCrawlerFiles(site, url, helpers),
    secure ? checkCertificate(service, site, new URL(secure).host, signal) : null,
    saveSiteIcon(site, head, url, helpers),
  ]);
  const { isAllowed, detail } = indexingOf(answer, head, noIndex, robots);
  saveIndexing(site, { isAllowed, detail: `${detail} ${sitemapsInWords(sitemaps, isNamed)}` }, helpers);
  return {
    site,
    httpStatus: status,
    failure: null,
    evidence: {
      homePage: { url, status, redirects, robots: head.robots, xRobotsTag: headers.get('x-robots-tag') },
      robotsTxt: shown(robots),
      sitemaps: sitemaps.fetched.map(shown),
      certificate,
    },
  };
}

/** Fetches what a site keeps for crawlers: its robots.txt and its sitemaps. */
export async function checkCrawlerFiles(
  site: SiteRow,
  home: string,
  { service, signal }: Pick<CheckHelpers, 'service' | 'signal'>,
) {
  const request = { url: new URL('/robots.txt', home).href, maxBytes: MOST_ROBOTS_BYTES, signal };
  const robots = await fetchSiteFile(service, site, 'robots', request, ({ body }) => ({
    body: body.toString(),
  }));
  const named = robotsInForce(robots)?.sitemaps ?? [];
  const sitemaps = await checkSitemaps(service, site, home, named, signal);
  return { robots, sitemaps, isNamed: site.sitemap_url !== null || named.length > 0 };
}

async function noAnswer(site: SiteRow, failure: HttpFailure, helpers: CheckHelpers): Promise<CheckedSite> {
  const { service, signal } = helpers;
  if (!(await isOnline(service, signal))) throw offline();
  const { reason, message, details } = failure;
  const certificate =
    reason === 'tls_failure' ? await checkCertificate(service, site, String(details.host), signal) : null;
  const words = [message, certificate && certificateProblem(certificate, new Date())];
  return unreachable(site, { reason, httpStatus: null, message: words.filter(Boolean).join(' ') }, helpers);
}

function outOfOrder(site: SiteRow, { status, url }: HttpAnswer, helpers: CheckHelpers): CheckedSite {
  const message = `${new URL(url).host} is out of order: it answers with HTTP ${status}.`;
  return unreachable(site, { reason: 'http_status', httpStatus: status, message }, helpers);
}

function unreachable(
  site: SiteRow,
  problem: { reason: string; httpStatus: number | null; message: string },
  { service, runId }: CheckHelpers,
): CheckedSite {
  recordSiteUnreachable(service.stores.workspace, {
    ...problem,
    siteUid: site.site_uid,
    runId,
    pageUrl: site.url,
    source: 'snapshot',
    checkedAt: isoUtcNow(),
  });
  const { httpStatus, reason, message } = problem;
  return {
    site,
    httpStatus,
    failure: { reason, text: message },
    evidence: { homePage: { url: site.url, ...problem } },
  };
}

function shown({ url, http_status, final_url, body, url_count, error }: SiteFetchRow): object {
  // Some sites answer for a missing file with a page of theirs, which can be another each time.
  const isPage = body?.trimStart().startsWith('<') ?? false;
  return {
    url,
    status: http_status,
    finalUrl: final_url,
    pages: url_count,
    error,
    body: isPage ? null : body,
  };
}
