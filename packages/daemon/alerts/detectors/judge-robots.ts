/*
 * Puts four tests of a robots.txt together and hands them to judgeFile, which runs them on the
 * latest fetch and, before a first alert, on earlier ones too. A test answers with a problem, with
 * false, which lets an open alert end, or with null, which leaves it undecided. Two of them need
 * the rules of the baseline and find nothing without these.
 */
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import { plural } from '#shared/plain-number.ts';
import { sumOf } from '#shared/sum.ts';
import { robotsInForce } from '../../sources/web/robots-access.ts';
import { type RobotsTxt, robotsVerdict, rulesFor } from '../../sources/web/robots-txt.ts';
import type { TrafficPage } from '../traffic-pages.ts';
import {
  type FetchedFile,
  type FileProblem,
  type FileTest,
  failureOf,
  isGone,
  isTurnedAway,
  judgeFile,
} from './fetched-files.ts';

const SEARCH_ENGINES = ['Googlebot', 'Bingbot'];
/**
 * Limits the evidence, and so also the pages that withAlerted can take from it at a later look.
 */
const MOST_NAMED = 20;
/** The exceptions of a file that are tried. All of some files would keep the service busy for minutes. */
const MOST_TRIED = 20;

/** Compares a site's robots.txt with the version that the owner knows, and with what search engines need. */
export function judgeRobots(
  file: FetchedFile,
  open: readonly AlertRow[],
  trafficPages: () => TrafficPage[],
): ReturnType<typeof judgeFile> {
  const { baseline } = file;
  const known = baseline && robotsInForce(baseline);
  // Filled by the first fetch that needs it and then kept, as the test for blocked pages may run
  // on several fetches.
  let pages: TrafficPage[] | undefined;
  const readable =
    (find: (robots: RobotsTxt, fetch: SiteFetchRow) => FileProblem | false): FileTest['find'] =>
    (fetch) => {
      // Null rather than false, so that a fetch without readable rules doesn't end an open alert.
      const robots = isTurnedAway(fetch) ? null : robotsInForce(fetch);
      return robots && find(robots, fetch);
    };
  const tests: FileTest[] = [
    {
      kind: 'robots_unreachable',
      severity: 'medium',
      // Does without readable, which would turn the very case that is looked for into null.
      find: (fetch) =>
        robotsInForce(fetch) === null && {
          headline: `robots.txt ${failureOf(fetch)}`,
          summary: `robots.txt ${failureOf(fetch)}, so search engines may hold off.`,
          evidence: { url: fetch.url, httpStatus: fetch.http_status, error: fetch.error },
        },
    },
    {
      kind: 'robots_removed',
      severity: 'low',
      find: readable(
        (_robots, fetch) =>
          isGone(fetch) &&
          known !== null &&
          known.forGoogle.length + known.sitemaps.length > 0 && {
            headline: 'robots.txt is gone',
            summary: `robots.txt answers with HTTP ${fetch.http_status}. It had rules or sitemap lines before.`,
            evidence: { url: fetch.url, before: baseline!.body, sitemaps: known.sitemaps },
          },
      ),
    },
    {
      kind: 'robots_disallow_all',
      severity: 'high',
      find: readable((robots, { url }) => {
        const engines = SEARCH_ENGINES.filter((engine) => isShutOut(robots, engine));
        return (
          engines.length > 0 && {
            headline: `${engines.join(' and ')} may not crawl any page`,
            summary: `robots.txt tells ${engines.join(' and ')} not to crawl any page of the site.`,
            evidence: { url, engines },
          }
        );
      }),
    },
    {
      kind: 'robots_blocks_pages',
      severity: 'high',
      find: readable((robots, fetch) => {
        // The same body can't have blocked anything new, and a file that shuts Googlebot out
        // altogether is left to robots_disallow_all, so that one change doesn't raise both alerts.
        if (!known || fetch.body === baseline!.body || isShutOut(robots, 'Googlebot')) return false;
        pages ??= withAlerted(trafficPages(), open);
        // A page that the known version blocked already is no news, so only those that went from
        // allowed to blocked count.
        const blocked = pages.filter(
          ({ url }) => isAllowed(known, url, fetch) && !isAllowed(robots, url, fetch),
        );
        // Counts all blocked pages, also those that the evidence leaves out: of 35, it names 20,
        // but the clicks are those of 35.
        const clicks = sumOf(blocked, (page) => page.clicks);
        const count = plural(blocked.length, 'page');
        return (
          blocked.length > 0 && {
            headline: `Google is kept from ${count} with ${plural(clicks, 'click')} in four weeks`,
            summary: `A change to robots.txt keeps Google from ${count} that earned ${plural(clicks, 'click')} in four weeks.`,
            evidence: { url: fetch.url, pages: blocked.slice(0, MOST_NAMED), clicks },
          }
        );
      }),
    },
  ];
  return judgeFile(file, tests, open);
}

/** Pages lose their clicks once they are blocked, which doesn't end the alert on them. */
function withAlerted(pages: TrafficPage[], open: readonly AlertRow[]): TrafficPage[] {
  const alert = open.find(({ kind }) => kind === 'robots_blocks_pages');
  const alerted = (safeJsonObject(alert?.evidence_json).pages ?? []) as TrafficPage[];
  // The alert's own entries win over today's for the same address. A page stored with 40 clicks
  // keeps them when it has none left, and stays listed once it is no longer among the traffic
  // pages.
  return [...alerted, ...pages.filter(({ url }) => !alerted.some((page) => page.url === url))];
}

/** Whether no page is left, not even where the file makes an exception. */
function isShutOut(robots: RobotsTxt, engine: string): boolean {
  const exceptions = rulesFor(robots, engine)
    .filter(({ allows, pattern }) => allows && pattern !== '')
    .slice(0, MOST_TRIED)
    .map(({ pattern }) => pattern.replace(/[*$].*/, ''));
  return ['/', '/any-page', ...exceptions].every((path) => !robotsVerdict(robots, engine, path).isAllowed);
}

/** A robots.txt speaks for its own host only. */
function isAllowed(robots: RobotsTxt, address: string, { url, final_url }: SiteFetchRow): boolean {
  const { host, pathname, search } = new URL(address);
  // After a redirect, the host that counts is the one that served the file. Pages of other hosts
  // pass as allowed under both versions, and so are never reported as blocked.
  if (host !== new URL(final_url ?? url).host) return true;
  // The query belongs to the path here, since rules can match it too.
  return robotsVerdict(robots, 'Googlebot', pathname + search).isAllowed;
}
