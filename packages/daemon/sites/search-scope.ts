import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { hasForeignDomain } from '#shared/foreign-domain.ts';
import { countryCode } from './country-code.ts';

type Located = Pick<SiteRow, 'country_code' | 'url'>;

/** The scope that a site's totals and queries are collected at: "country:aus", or "unfiltered" without a country. */
export function searchScope(site: Located): string {
  const country = countryOf(site);
  return country ? `country:${country}` : UNFILTERED;
}

/**
 * The country whose searches count for a site, by Google's code, also where it was stored under another name. Each site is
 * entered as Australian, which says nothing of one at another country's domain.
 */
export function countryOf({ country_code, url }: Located): string | undefined {
  const country = (country_code && countryCode(country_code)) || undefined;
  return country === 'aus' && hasForeignDomain({ url }) ? undefined : country;
}
