/*
 * Turns an old site into settings for the store, and lists how such settings differ from a stored
 * site. The planner uses the first part for new and stored sites alike, and the report uses the
 * second for those that are here already. A setting that comes out undefined is passed over in the
 * comparison.
 */
import { canonicalSiteTimeZone } from '#engine/storage/workspace/site-time-zone.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import type { LegacyExistingSite } from '#shared/daemon-registry/outputs/legacy-import.ts';
import { homePage, hostIn } from '../sites/site-address.ts';
import { storedSettings } from '../sites/site-settings.ts';
import type { OldSite } from './old-portfolio.ts';

type Column = keyof SiteInput & keyof SiteRow;

/** The settings that the old portfolio knows, in the order shown. */
const LABELS: readonly (readonly [Column, string])[] = [
  ['name', 'Name'],
  ['domain', 'Domain'],
  ['client_group', 'Group'],
  ['gsc_property', 'Search Console property'],
  ['ga4_property_id', 'Analytics property'],
  ['bing_site_url', 'Bing site'],
  ['sitemap_url', 'Sitemap'],
  ['app_store_id', 'App Store id'],
  ['has_gbp', 'Business Profile'],
  ['country_code', 'Country'],
  ['time_zone', 'Time zone'],
  ['monthly_budget_micros', 'Monthly spend limit'],
];

/** What the old portfolio says of a site, as the store takes it. What it leaves open stays as it is. */
export function incomingSettings(old: OldSite, site: SiteRow | null): SiteInput {
  const { monthlyBudgetUsd, appStoreId, timeZone } = old;
  // The schema has made sure that one of the two is there.
  const address = old.domain ?? old.url!;
  const domain = hostIn(address);
  // A monthly limit of 12.5 dollars becomes 12500000 micros. A time zone that isn't recognised is
  // passed on as written, for planSite to refuse.
  const given = {
    ...storedSettings(
      {
        clientGroup: old.group,
        tags: old.tags,
        sitemapUrl: old.sitemapUrl,
        hasGbp: old.businessProfile,
        gscProperty: old.searchConsole,
        ga4PropertyId: old.ga4,
        bingSiteUrl: old.bing,
        countryCode: old.country,
        monthlyBudgetMicros: monthlyBudgetUsd === undefined ? undefined : Math.round(monthlyBudgetUsd * 1e6),
      } as Parameters<typeof storedSettings>[0],
      site,
    ),
    app_store_id: appStoreId,
    time_zone: timeZone && (canonicalSiteTimeZone(timeZone) ?? timeZone),
  };
  // A stored site keeps its short name, and its name too unless the old portfolio has one. Its url
  // stays while the domain is the same; otherwise a home page is made from the old address.
  return {
    ...given,
    slug: site?.slug ?? old.slug,
    name: old.name ?? site?.name ?? old.slug,
    domain,
    url: site?.domain === domain ? site.url : homePage(old.url ?? address),
  };
}

export function changedFields(site: SiteRow, incoming: SiteInput): LegacyExistingSite['fields'] {
  return LABELS.flatMap(([field, label]) => {
    if (incoming[field] === undefined) return [];
    // Values are compared as they are shown, so a Business Profile stored as 1 and given as true
    // is no change.
    const [current, next] = [inWords(field, site[field]), inWords(field, incoming[field])];
    return current === next ? [] : [{ field, label, current, incoming: next }];
  });
}

function inWords(field: Column, value: unknown): string | null {
  if (value === null || value === undefined) return null;
  if (field === 'has_gbp') return value ? 'Yes' : 'No';
  // A limit of 12500000 micros reads US$12.50.
  return field === 'monthly_budget_micros' ? `US$${(Number(value) / 1e6).toFixed(2)}` : String(value);
}
