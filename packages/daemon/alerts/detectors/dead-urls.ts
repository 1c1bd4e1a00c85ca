/*
 * Raises an alert for pages with search traffic that are gone or that now lead to the home page.
 * `judge` groups the recent fetches by address, lets `judgeFile` weigh each group by way of
 * `findDead`, and joins the results. All of it rests on `deadBecause`, which has three answers: a
 * text for a dead page, false for a sound one and null for a fetch that doesn't tell. Open alerts
 * that can't be judged now are handed back as undecided.
 */
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { AlertSeverity } from '#shared/daemon-registry/outputs/alerts.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import { plural } from '#shared/plain-number.ts';
import { sumOf } from '#shared/sum.ts';
import { alertKey } from '../alert-key.ts';
import { type TrafficPage, trafficPages } from '../traffic-pages.ts';
import { type FileProblem, isGone, judgeFile, recentFetches } from './fetched-files.ts';
import { cannotRun, type Detector, type Judgement, keysOf } from './judgement.ts';
import { isAnswering } from './site-down.ts';

/** The share of the clicks of the site's best pages from which the loss of one is urgent. */
const LARGE_SHARE = 0.1;
/** Other addresses of a home page, which sites send on to its own. */
const HOME_FILE = /^\/(home|(index|default)\.\w+)$/i;

export const deadUrls: Detector = {
  name: 'dead_urls',
  judge(service, site, open): Judgement {
    const { workspace } = service.stores;
    const fetches = recentFetches(workspace, site, 'url', new Date());
    const evaluatedAt = fetches[0]?.fetched_at;
    if (evaluatedAt === undefined) {
      return cannotRun('It looks at pages that earn clicks in searches, and none are known yet.', open);
    }
    // While the whole site is silent, a failing page says nothing about itself. All open alerts
    // are therefore left undecided, neither confirmed nor dropped.
    if (!isAnswering(workspace, site)) {
      const text = 'The site itself gives no answer now.';
      return { evaluatedAt, conditions: [], undecided: keysOf(open), quiet: [{ code: 'site_down', text }] };
    }
    // Filled at the first page that looks dead and shared by those after it, so a round without
    // such a page doesn't work out the traffic at all.
    let pages: TrafficPage[] | undefined;
    const judged = [...Map.groupBy(fetches, ({ url }) => url)].map(([url, ofPage]) => {
      const latest = ofPage[0]!;
      if (deadBecause(latest, site)) pages ??= trafficPages(service, site);
      const find = (fetch: SiteFetchRow) => findDead(fetch, site, pages);
      const severity = severityOf(url, pages);
      return judgeFile(
        { latest, fetches: ofPage },
        [{ kind: 'dead_url', subject: url, severity, find }],
        open,
      );
    });
    // After days without a look, some pages have their turn before others.
    const lookedAt = new Set(fetches.map(({ url }) => alertKey('dead_url', site.site_uid, url)));
    // Without this, an open alert whose page has no recent fetch would be missing from both the
    // conditions and the undecided.
    const notLookedAt = keysOf(open).filter((key) => !lookedAt.has(key));
    return {
      evaluatedAt,
      conditions: judged.flatMap(({ conditions }) => conditions),
      undecided: [...notLookedAt, ...judged.flatMap(({ undecided }) => undecided)],
      quiet: judged.flatMap(({ quiet }) => quiet),
    };
  },
};

/**
 * Passes false and null on as they are, since they mean different things to the caller. A page
 * without a known number of clicks gets no sentence about them, rather than one that says zero.
 */
function findDead(fetch: SiteFetchRow, site: SiteRow, pages: TrafficPage[] = []): FileProblem | false | null {
  const reason = deadBecause(fetch, site);
  if (typeof reason !== 'string') return reason;
  const { url, http_status: httpStatus, final_url: finalUrl } = fetch;
  const clicks = pages.find((page) => page.url === url)?.clicks ?? null;
  const earned = clicks === null ? '' : ` It earned ${plural(clicks, 'click')} in four weeks.`;
  return {
    headline: `${parsePageUrl(url)?.path ?? url} ${reason}`,
    summary: `${url} ${reason}.${earned}`,
    evidence: { url, httpStatus, finalUrl, clicks },
  };
}

/** Null when the fetch doesn't tell: the site may have been out of order, or have turned it away. */
export function deadBecause(fetch: SiteFetchRow, site: SiteRow): string | false | null {
  const { url, http_status: status, final_url: finalUrl } = fetch;
  // This has to come before the check of the status below: a 410 is also above 400 and would
  // otherwise end as null. A 403 or 503 does end there.
  if (isGone(fetch)) return `answers with HTTP ${status}`;
  if (status === null || status >= 400) return null;
  const home = parsePageUrl(site.url)?.path;
  // Path and query are tested together, so "/index.php" is a home page and
  // "/index.php?page=prices" is not.
  const isHome = (address: string) => {
    const { path = '', search = '' } = parsePageUrl(address) ?? {};
    // Some sites have all their pages at "/index.php?page=prices".
    return path === '/' || path === home || HOME_FILE.test(path + search);
  };
  // An address that is itself a home page may redirect to another form of it, as "/index.html"
  // does to "/", without being dead.
  if (finalUrl === null || !isHome(finalUrl) || isHome(url)) return false;
  const host = normalizeDomain(finalUrl);
  // The host is named only if the redirect leaves the page's own, as when a site's menu now leads
  // to another site's home page.
  return `redirects to the home page${host === normalizeDomain(url) ? '' : ` of ${host}`}`;
}

function severityOf(url: string, pages: TrafficPage[] = []): AlertSeverity {
  const total = sumOf(pages, ({ clicks }) => clicks);
  const own = pages.find((page) => page.url === url)?.clicks ?? 0;
  // With 1,000 clicks in total, a page with 100 is `high` and one with 99 is `medium`. The check
  // of the total keeps a page without clicks from being urgent when there are none at all, since 0
  // would reach a tenth of 0.
  return total > 0 && own >= LARGE_SHARE * total ? 'high' : 'medium';
}
