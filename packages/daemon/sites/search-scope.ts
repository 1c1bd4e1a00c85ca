import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';

/** The scope that a site's totals and queries are collected at: "country:aus", or "unfiltered" without a country. */
export function searchScope(site: Pick<SiteRow, 'country_code'>): string {
  const country = countryOf(site);
  return country ? `country:${country}` : UNFILTERED;
}

/** Three letters, as Google names countries. It would find no searches at all under any other name. */
export function countryOf({ country_code }: Pick<SiteRow, 'country_code'>): string | undefined {
  const country = country_code?.trim().toLowerCase();
  return country && /^[a-z]{3}$/.test(country) ? country : undefined;
}
