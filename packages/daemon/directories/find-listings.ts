import { all } from '#engine/storage/query.ts';
import { listDirectoryProfiles } from '#engine/storage/workspace/directory-profiles.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { nameFinder } from '#gsc-segments/business-names.ts';
import { answerText, type HttpClient } from '../sources/http/http-client.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import type { CrawlerRules } from '../sources/web/crawler-rules.ts';
import { readContent } from '../sources/web/read-content.ts';
import { visitPage } from '../sources/web/request-page.ts';
import type { Business } from './business.ts';
import { directoryOf } from './known-directories.ts';

export interface Listing {
  name: string;
  url: string;
}

/** Beside the home page. Links to directories stand in the foot of every page, or where people can get in touch. */
const MOST_OTHER_PAGES = 2;
const CONTACT_PAGE = /contact|about|reviews/i;

/**
 * The business's pages in directories: those that are known, then those that its own site links to, then those that
 * came up in its searches. No directory tells from a name where its page is, so no address is ever made up.
 */
export async function findListings(
  workspace: WorkspaceStore,
  site: SiteRow,
  business: Business,
  web: { http: HttpClient; rules: CrawlerRules; signal: AbortSignal },
): Promise<Listing[]> {
  const known = listDirectoryProfiles(workspace, site.site_uid);
  const found = new Map<string, string>();
  const addresses = [...(await linksOf(site, web)), ...searchedListings(workspace, site.site_uid, business)];
  for (const url of addresses) {
    const name = directoryOf(url);
    if (name) found.getOrInsert(name, url);
  }
  for (const { directory_name: name, profile_url: url, http_status: status } of known) {
    // Where a page is gone, the address that the site links to now may be its new one.
    if (status !== 404 && status !== 410) found.set(name, url);
    else found.getOrInsert(name, url);
  }
  return [...found].map(([name, url]) => ({ name, url }));
}

/** Every address that the site's main pages name. A site that can't be read names none that is new. */
async function linksOf(
  site: SiteRow,
  { http, rules, signal }: Parameters<typeof findListings>[3],
): Promise<string[]> {
  const named = new Set<string>();
  let next = [site.url];
  for (let page = 0; page <= MOST_OTHER_PAGES && next[page]; page += 1) {
    try {
      const answer = await visitPage(http, rules, next[page]!, signal);
      if (answer?.status !== 200) continue;
      const html = answerText(answer);
      for (const address of addressesIn(html)) named.add(address);
      const { links } = readContent(html, answer.url);
      const { host } = new URL(answer.url);
      if (page === 0) {
        const others = links.filter((link) => URL.parse(link)?.host === host && CONTACT_PAGE.test(link));
        next = [...next, ...others];
      }
    } catch (error) {
      if (!(error instanceof HttpFailure)) throw error;
    }
  }
  return [...named];
}

/** Also those in the data for search engines, and in links that crawlers aren't to follow. */
function addressesIn(html: string): string[] {
  const plain = html.replaceAll('\\/', '/').replaceAll('&amp;', '&');
  return [...plain.matchAll(/https?:\/\/[^\s"'<>\\]{1,2000}/gi)].flatMap(([address]) => {
    const url = URL.parse(address);
    if (!url) return [];
    url.hash = '';
    return url.href;
  });
}

/** Directories' pages among the search results that name the business. */
function searchedListings({ db }: WorkspaceStore, siteUid: string, business: Business): string[] {
  const results = all<{ url: string; title: string }>(
    db,
    `SELECT result.value ->> 'url' AS url, max(result.value ->> 'title') AS title
     FROM rank_observations, json_each(top3_competitors_json) AS result
     WHERE site_uid = :siteUid AND kind IN ('serp_google', 'serp_bing') AND result.type = 'object'
       AND result.value ->> 'url' LIKE 'http%' AND result.value ->> 'title' IS NOT NULL
     GROUP BY url ORDER BY max(observed_date) DESC`,
    { siteUid },
  );
  const isNamed = nameFinder(business.names);
  return results.filter(({ url, title }) => URL.canParse(url) && isNamed(title)).map(({ url }) => url);
}
