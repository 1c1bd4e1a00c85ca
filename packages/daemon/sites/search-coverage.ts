import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { gscPropertyKind, listSources } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { GscCoverage } from '#shared/daemon-registry/outputs/gsc-coverage.ts';
import { plainDate } from '#shared/plain-date.ts';
import type { SearchProperty } from './search-property.ts';
import { searchScope } from './search-scope.ts';

/** How far a site's search figures reach. Its gaps are not counted here: that takes reading all days of all sites. */
export function searchCoverage(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty | null,
  isCollecting: boolean,
): GscCoverage {
  const dataThrough = property?.dataThrough ?? null;
  const linked = site.gsc_property?.trim() || null;
  const retired = listSources(gsc, site.site_uid).filter((source) => source.retired_at !== null);
  return {
    ...stateOf(linked, dataThrough, isCollecting),
    property: linked,
    propertyKind: linked === null ? null : gscPropertyKind(linked),
    filterScope: property?.filterScope ?? searchScope(site),
    dataThrough,
    coveredFrom: null,
    missingDays: null,
    truncatedPartitions: null,
    retiredSources: retired.map((source) => ({ property: source.property, retiredAt: source.retired_at! })),
    stoppedReason: null,
    resumeAfter: null,
  };
}

function stateOf(
  property: string | null,
  dataThrough: string | null,
  isCollecting: boolean,
): Pick<GscCoverage, 'state' | 'label' | 'next'> {
  if (property === null) {
    return {
      state: 'no_property',
      label: 'No Search Console property linked',
      next: "Link the property in the site's settings.",
    };
  }
  if (isCollecting) return { state: 'collecting', label: 'Collecting Search Console history', next: null };
  if (dataThrough === null) {
    return { state: 'waiting', label: 'Nothing collected from Search Console yet', next: null };
  }
  return { state: 'collected', label: `Collected to ${plainDate(dataThrough)}`, next: null };
}
