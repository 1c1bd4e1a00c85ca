import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { countryCode } from './country-code.ts';

/** The scope that a site's totals and queries are collected at: "country:aus", or "unfiltered" without a country. */
export function searchScope(site: Pick<SiteRow, 'country_code'>): string {
  const country = countryOf(site);
  return country ? `country:${country}` : UNFILTERED;
}

/** A site's country by Google's code, also where it was stored under another name. */
export function countryOf({ country_code }: Pick<SiteRow, 'country_code'>): string | undefined {
  return (country_code && countryCode(country_code)) || undefined;
}
