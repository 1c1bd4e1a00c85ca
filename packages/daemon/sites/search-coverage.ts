import type { SourceCoverage } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getFirstShownDay } from '#engine/storage/warehouse/property-days.ts';
import { gscPropertyKind, listSources } from '#engine/storage/warehouse/sources.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { GscCoverage } from '#shared/daemon-registry/outputs/gsc-coverage.ts';
import { plainDate, plainDateTime } from '#shared/plain-date.ts';
import { plural } from '#shared/plain-number.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { historyKept } from './earlier-property.ts';
import type { SearchProperty } from './search-property.ts';
import { searchScope } from './search-scope.ts';

/** How it goes with collecting a site's search figures. */
export interface SearchActivity {
  /** Its history is on its way. */
  isCollecting: boolean;
  /** What keeps more from coming in */
  stop: SearchStop | null;
}

export interface SearchStop {
  state: 'connect_google' | 'stopped';
  /** For people: why, and what to do about it */
  reason: string;
  /** When it goes on by itself */
  resumeAfter: string | null;
}

/** How far a site's search figures reach. `gaps` is left out for many sites: counting takes reading all their days. */
export function searchCoverage(
  gsc: GscStore,
  site: SiteRow,
  property: SearchProperty | null,
  { isCollecting, stop }: SearchActivity,
  gaps: SourceCoverage | null = null,
): GscCoverage {
  const dataThrough = property?.dataThrough ?? null;
  const linked = site.gsc_property?.trim() || null;
  const retired = listSources(gsc, site.site_uid).filter((source) => source.retired_at !== null);
  const isStopped = linked !== null && !isCollecting && stop !== null;
  const { label, ...state } = stateOf(linked, dataThrough, isCollecting, stop);
  const kept = linked !== null && isNew(gsc, property) ? historyKept(gsc, site) : null;
  return {
    ...state,
    label: [label, ...gapsInWords(gaps), ...(kept === null ? [] : [kept])].join(' · '),
    property: linked,
    propertyKind: linked === null ? null : gscPropertyKind(linked),
    filterScope: property?.filterScope ?? searchScope(site),
    dataThrough,
    coveredFrom: gaps?.coveredFrom ?? null,
    missingDays: gaps?.missingDays ?? null,
    truncatedPartitions: gaps?.truncatedPartitions ?? null,
    retiredSources: retired.map((source) => ({ property: source.property, retiredAt: source.retired_at! })),
    stoppedReason: isStopped ? stop.reason : null,
    resumeAfter: isStopped ? stop.resumeAfter : null,
  };
}

/** Whether a property has too few days yet to fill four weeks and the four before them. */
function isNew(gsc: GscStore, property: SearchProperty | null): boolean {
  if (!property?.dataThrough) return true;
  const first = getFirstShownDay(gsc, property);
  return first === null || first > addDays(property.dataThrough, 1 - 2 * 28);
}

function stateOf(
  property: string | null,
  dataThrough: string | null,
  isCollecting: boolean,
  stop: SearchStop | null,
): Pick<GscCoverage, 'state' | 'label' | 'next'> {
  if (property === null) {
    return {
      state: 'no_property',
      label: 'No Search Console property linked',
      next: "Link the property in the site's settings.",
    };
  }
  if (isCollecting) return { state: 'collecting', label: 'Collecting Search Console history', next: null };
  const reach = dataThrough === null ? 'Nothing collected yet' : `Collected to ${plainDate(dataThrough)}`;
  if (stop?.state === 'connect_google') {
    const next = 'Sign in to Google in Settings, under Sign-ins and keys.';
    return { state: 'connect_google', label: `${reach} · Google is not connected`, next };
  }
  if (stop) {
    const until = plainDateTime(stop.resumeAfter, { timeZone: workspaceTimeZone() });
    const label = `${reach} · ${until === null ? 'Stopped' : `Paused until ${until}`}`;
    return { state: 'stopped', label, next: null };
  }
  return dataThrough === null
    ? { state: 'waiting', label: 'Nothing collected from Search Console yet', next: null }
    : { state: 'collected', label: reach, next: null };
}

function gapsInWords(gaps: SourceCoverage | null): string[] {
  const { missingDays, truncatedPartitions } = gaps ?? {};
  return [
    ...(missingDays ? [`${plural(missingDays, 'day')} missing`] : []),
    ...(truncatedPartitions ? [`${plural(truncatedPartitions, 'list')} cut short by Google`] : []),
  ];
}
