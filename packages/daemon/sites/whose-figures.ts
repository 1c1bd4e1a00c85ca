import { all } from '#engine/storage/query.ts';
import { wereClicked } from '#engine/storage/warehouse/property-days.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { bareHost, linkedGa4PropertyId } from '#shared/google-properties.ts';
import type { Period } from '#shared/history/periods.ts';
import type { WhoseSearches, WhoseVisits } from '#shared/search/whose-figures.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { propertyOrigins } from './own-pages.ts';
import type { SearchProperty } from './search-property.ts';

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;

/** Whose clicks the totals of a site's property are, where pages of other sites had some in the given days. */
export function whoseSearches(
  stores: Stores,
  site: SiteRow,
  property: SearchProperty | null,
  { startDate, endDate }: Period,
): WhoseSearches {
  if (!property) return {};
  const { others } = propertyOrigins(stores, site);
  // To find none of no pages, all days would be read.
  if (others.length === 0 || !wereClicked(stores.gsc, property, { at: others }, startDate, endDate))
    return {};
  const whose = `Google clicks and impressions are those of all sites in ${bareHost(site.gsc_property!.trim())} together, not of ${site.domain} alone.`;
  return { whoseSearches: whose };
}

/** The same for visits. Google Analytics doesn't tell one site's from another's. */
export function whoseVisits(workspace: WorkspaceStore, site: SiteRow): WhoseVisits {
  const property = linkedGa4PropertyId(site.ga4_property_id);
  const isShared = (linked: string | null) => linkedGa4PropertyId(linked) === property;
  if (property === '' || !otherLinks(workspace, site, property).some(isShared)) return {};
  const whose = `Visits are those of all sites in one Google Analytics property, not of ${site.domain} alone.`;
  return { whoseVisits: whose };
}

/** What other sites have for a property, where it may be the given one. To read it of all for each site would take long. */
function otherLinks(
  { db }: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  property: string,
): (string | null)[] {
  const others = all<Pick<SiteRow, 'ga4_property_id'>>(
    db,
    `SELECT ga4_property_id FROM sites
     WHERE site_uid <> :siteUid AND instr(ga4_property_id, :property) AND ${NOT_BEING_PURGED}`,
    { siteUid, property },
  );
  return others.map(({ ga4_property_id }) => ga4_property_id);
}
