import type { SiteRow } from '#engine/storage/workspace/sites.ts';

/** A site's Google Analytics property as its figures are stored, "properties/" and digits; null without one. */
export function analyticsProperty({ ga4_property_id }: Pick<SiteRow, 'ga4_property_id'>): string | null {
  const id = ga4_property_id?.trim().replace('properties/', '');
  return id ? `properties/${id}` : null;
}
