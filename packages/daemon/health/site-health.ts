/*
 * Builds the health answer for one site or for all of them. What the sites share (problems, the
 * reason nobody watches, latest checks, the network probe) is read once, and each site then gets
 * its six checks from it. The home page result comes first, since the indexing check and checkedAt
 * both use it. At the end the checks and problems are boiled down to one state with one reason.
 */
import { getLatestNetworkProbe } from '#engine/storage/workspace/network-probes.ts';
import { listLatestSiteChecks } from '#engine/storage/workspace/site-checks.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { answering, answerToAudit } from './answering.ts';
import { healthCheck } from './health-check.ts';
import { crawl, indexable } from './pages.ts';
import { listSiteProblems } from './site-problems.ts';
import { searches, speed, visits } from './sources.ts';
import { whyUnwatched } from './why-unwatched.ts';

/** Whether each site answers and its data keeps coming in, as far as is stored: nobody is asked for it. */
export async function siteHealth(
  service: ServiceContext,
  siteUid?: string,
): Promise<DaemonOutput<'sites.health'>> {
  const { workspace } = service.stores;
  // The only wait in this method. All that follows runs in one go, so the sites are judged without
  // other work of this process coming in between.
  const problems = await listSiteProblems(service);
  const unwatched = whyUnwatched(service);
  const sites = siteUid === undefined ? listSites(workspace) : [requireSite(workspace, { siteUid })];
  const latestChecks = new Map(listLatestSiteChecks(workspace).map((check) => [check.site_uid, check]));
  const probe = getLatestNetworkProbe(workspace);
  return {
    checkedAt: isoUtcNow(),
    sites: sites.map((site) => {
      // A site without a stored check falls back on its last audit. If that has nothing either,
      // latest is undefined and the home page comes out as unknown.
      const latest = latestChecks.get(site.site_uid) ?? answerToAudit(workspace, site);
      const home = answering(site, latest, probe);
      const found: Pick<SiteHealth, 'checks' | 'problems'> = {
        checks: [
          healthCheck(site, 'answering', home),
          healthCheck(site, 'search_console', searches(service, site)),
          healthCheck(site, 'ga4', visits(service, site)),
          healthCheck(site, 'page_speed', speed(service, site)),
          healthCheck(site, 'crawl', crawl(service, site)),
          healthCheck(site, 'indexable', indexable(service, site, home)),
        ],
        problems: problems.get(site.site_uid) ?? [],
      };
      const { site_uid, slug, name } = site;
      return {
        siteUid: site_uid,
        slug,
        name,
        ...verdict(found, unwatched),
        checkedAt: home.lastAttemptAt ?? null,
        ...found,
      };
    }),
  };
}

/** What has to be known before a site can be called well. A source that isn't linked is off, and not unknown. */
const NEEDED: readonly SiteHealth['checks'][number]['key'][] = ['answering', 'search_console', 'ga4'];

/** The worst that was found. */
function verdict(
  { checks, problems }: Pick<SiteHealth, 'checks' | 'problems'>,
  unwatched: string | null,
): Pick<SiteHealth, 'state' | 'reason'> {
  // The outer loop runs over states, so one stopped check beats every attention. With the home
  // page at attention and Analytics stopped, Analytics gives the reason although it is listed
  // later. Within one state the order of the checks decides.
  for (const state of ['stopped', 'attention'] as const) {
    const check = checks.find((each) => each.state === state);
    if (check) return { state, reason: check.detail };
  }
  // Reached only when no check is stopped or at attention. A problem makes the site attention at
  // most, and only the first in the list is named.
  const [problem] = problems;
  if (problem) return { state: 'attention', reason: sentence(problem.title) };
  // Stands below the bad findings, which hold even if nobody watches, and above ok, which would
  // rest on old data.
  if (unwatched) return { state: 'unknown', reason: `The site is not being watched. ${sentence(unwatched)}` };
  // Page speed, crawl and indexing may be unknown without holding back an ok. A site that was
  // never crawled, with Analytics off, is still ok if its home page answers and Search Console is
  // well.
  const unknown = checks.find(({ key, state }) => state === 'unknown' && NEEDED.includes(key));
  return unknown
    ? { state: 'unknown', reason: unknown.detail }
    : { state: 'ok', reason: 'The site answers, and nothing has stopped or failed.' };
}

/** What a source or an error says is one already. */
function sentence(text: string): string {
  // Puts a full stop at the end or replaces the one there, so "Disk full" and "Disk full." come
  // out alike. With a global flag the empty match after a replaced stop would add a second one.
  return text.replace(/\.?$/, '.');
}
