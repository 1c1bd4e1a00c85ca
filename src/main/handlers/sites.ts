import type { BridgeRequest } from '#bridge/bridge-types.ts';
import type { SiteRecord as WindowSiteRecord } from '#bridge/records/site-record.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { SiteRecord } from '#shared/daemon-registry/outputs/sites.ts';
import { siteTags } from '#shared/site-tags.ts';
import { slugify } from '#shared/slugify.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

export function siteHandlers(daemon: Daemon) {
  return {
    'sites.get': async ({ siteUid }) => {
      const { site, segmentation } = await daemon.call('sites.get', { siteUid });
      return { ...toSiteRecord(site), segmentation };
    },
    'sites.create': async (input) => {
      const { name, domain, url, country_code, repo_path } = input;
      const { site } = await daemon.call('sites.create', {
        ...siteSettings(input),
        // A login that was pasted with the address has no place in a name.
        slug: input.slug ?? slugify(normalizeDomain(domain)),
        name,
        domain,
        url: homePage(domain, url),
        countryCode: country_code,
        hasRepo: Boolean(repo_path),
      });
      return toSiteRecord(site);
    },
    'sites.update': async ({ siteUid, ...changes }) => {
      const { site } = await daemon.call('sites.update', { siteUid, ...siteSettings(changes) });
      return toSiteRecord(site);
    },
    // Both take longer than an answer may, so the window follows the job.
    'sites.delete': (input) => daemon.call('sites.delete', { ...input, async: true }),
    'sites.export': (input) => daemon.call('sites.export', { ...input, async: true }),
    'sites.matchRepos': async ({ scanDirs }) => {
      const { matches } = await daemon.call('sites.matchRepos', { searchDirs: scanDirs, apply: true });
      return { matched: matches.map((match) => ({ ...match, siteName: match.siteSlug })) };
    },
  } satisfies Partial<AppHandlers>;
}

/** The form makes the address from what was typed as the domain. That may be any page of the site, which begins at its home page. */
function homePage(domain: string, url: string): string {
  const isMade = url === `https://${domain.replace(/^https?:\/\//i, '')}`;
  return (isMade && URL.parse(url)?.origin) || url;
}

/** What both forms of a site may hold, under the names that the service takes. */
function siteSettings({
  name,
  domain,
  url,
  client_group,
  tags,
  has_gbp,
  has_local_grid,
  has_repo,
  repo_path,
  gsc_property,
  ga4_property_id,
  bing_site_url,
  brand_exclude_regex,
  service_area_terms,
  service_terms,
  publish_policy,
  cadence_mode,
  monthly_budget_micros,
  time_zone,
  ...others
}: Omit<BridgeRequest<'sites.update'>, 'siteUid'>) {
  // A setting that is left out here would be accepted and dropped. This line doesn't compile before it is named above,
  // and lint refuses it there until it is passed on below.
  others satisfies Record<string, never>;
  return given({
    name,
    domain,
    url,
    clientGroup: client_group,
    tags,
    hasGbp: has_gbp,
    hasLocalGrid: has_local_grid,
    hasRepo: has_repo,
    repoPath: repo_path,
    gscProperty: gsc_property,
    ga4PropertyId: ga4_property_id,
    bingSiteUrl: bing_site_url,
    brandExcludeRegex: brand_exclude_regex,
    serviceAreaTerms: service_area_terms,
    serviceTerms: service_terms,
    publishPolicy: publish_policy,
    cadenceMode: cadence_mode,
    monthlyBudgetMicros: monthly_budget_micros,
    timeZone: time_zone,
  });
}

/** The stored site as the window reads it. What it has no use for is held back by the contract. */
export function toSiteRecord(site: SiteRecord): WindowSiteRecord {
  return {
    ...site,
    tags: siteTags(site),
    has_gbp: site.has_gbp !== 0,
    has_local_grid: site.has_local_grid !== 0,
    has_repo: site.has_repo !== 0,
  };
}
