import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import { getSiteServiceTerms } from '#engine/storage/workspace/site-service-terms.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import {
  LOCAL_INTENT_TERMS,
  RULE_VERSION,
  rulesetHash,
  type SegmentRules,
} from '#gsc-segments/segment-rules.ts';
import type { SiteSegmentationSettings } from '#shared/daemon-registry/outputs/sites.ts';
import { distinctTerms } from '#shared/distinct-terms.ts';
import { hasForeignDomain } from '#shared/foreign-domain.ts';
import { textsIn } from '#shared/texts-in.ts';

/** The member of a site's stored segment rules that holds the places its owner set. */
export const SERVICE_AREA_TERMS = 'service_area_terms';

/** What sorts a site's searches into segments: as its owner set it, and as it is in force. */
export function segmentationOf(workspace: WorkspaceStore, site: SiteRow): SiteSegmentationSettings {
  const { [SERVICE_AREA_TERMS]: ownAreas } = safeJsonObject(site.gsc_segmentation_json);
  const ofLocations = listSiteLocations(workspace, site.site_uid).flatMap((location) =>
    textsIn(JSON.parse(location.service_areas_json)),
  );
  const serviceAreaTerms = orNull(distinctTerms(textsIn(ownAreas)));
  const defaultServiceAreaTerms = distinctTerms(ofLocations);
  const terms = {
    serviceAreaTerms,
    serviceTerms: orNull(getSiteServiceTerms(workspace, site.site_uid)),
    defaultServiceAreaTerms,
    effectiveServiceAreaTerms: serviceAreaTerms ?? defaultServiceAreaTerms,
  };
  return {
    ruleVersion: RULE_VERSION,
    rulesetHash: rulesetHash(segmentRules(site, terms)),
    ...terms,
    localIntentTerms: [...LOCAL_INTENT_TERMS],
  };
}

export function segmentRules(
  site: SiteRow,
  terms: Pick<SiteSegmentationSettings, 'effectiveServiceAreaTerms' | 'serviceTerms'>,
): SegmentRules {
  return {
    brandPattern: site.brand_exclude_regex || null,
    brandFlags: site.brand_exclude_flags,
    serviceAreas: terms.effectiveServiceAreaTerms,
    serviceTerms: terms.serviceTerms ?? [],
    isAbroad: hasForeignDomain(site),
  };
}

function orNull(terms: string[]): string[] | null {
  return terms.length > 0 ? terms : null;
}
