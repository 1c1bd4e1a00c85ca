import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normaliseGa4PropertyId } from '#shared/google-properties.ts';

/** A site's Google Analytics property as its figures are stored, "properties/" and digits; null without one. */
export function analyticsProperty({ ga4_property_id }: Pick<SiteRow, 'ga4_property_id'>): string | null {
  const id = normaliseGa4PropertyId(ga4_property_id ?? '');
  return id ? `properties/${id}` : null;
}
