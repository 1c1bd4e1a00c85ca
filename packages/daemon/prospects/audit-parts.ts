import { withoutPlace } from '#gsc-segments/trade-searches.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { readPlace } from '../sites/typed-place.ts';
import type { AuditPayload } from './audit-payload.ts';

const LANGUAGE = 'en';
const COUNTRY = 2036;

/** The paid checks that an audit is made of. */
export function auditParts(audit: AuditPayload): PaidRunPayload[] {
  const { mode, domain, queries, gridSize, centerLat, centerLng, radiusKm, locality } = audit;
  const locationCode = audit.locationCode ?? COUNTRY;
  const about = { mode, languageCode: LANGUAGE, targetDomain: domain };
  const parts: PaidRunPayload[] = [];
  if (queries.length > 0) {
    const asked = queries.map((keyword) => ({
      keyword,
      locationCode,
      locationName: null,
      label: null,
      targetId: null,
    }));
    parts.push({ kind: 'serp', ...about, loadAio: true, queries: asked });
  }
  if (queries[0] && centerLat !== null && centerLng !== null && radiusKm !== null) {
    // Whoever looks at a map is there already and names no suburb.
    const keyword = withoutPlace(queries[0], readPlace(locality ?? '').suburb);
    parts.push({
      kind: 'maps_grid',
      ...about,
      keyword,
      centerLat,
      centerLng,
      gridSize,
      radiusKm,
      locationId: null,
      targetCid: null,
      targetPlaceId: null,
      isSabHiddenAddress: false,
    });
  }
  return parts;
}
