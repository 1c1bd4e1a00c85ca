import { all } from '#engine/storage/query.ts';
import { wereClicked } from '#engine/storage/warehouse/property-days.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { bareHost, gscPropertyMatchesDomain, linkedGa4PropertyId } from '#shared/google-properties.ts';
import type { Period } from '#shared/history/periods.ts';
import type { WhoseSearches, WhoseVisits } from '#shared/search/whose-figures.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { pageAddresses } from './page-address.ts';
import type { SearchProperty } from './search-property.ts';

type Stores = Pick<TaskStores, 'gsc' | 'workspace'>;

/** Whose clicks the totals of a site's property are, where pages of other sites had some in the given days. */
export function whoseSearches(
  stores: Stores,
  site: SiteRow,
  property: SearchProperty | null,
  period: Period,
): WhoseSearches {
  if (!property || !wereOthersClicked(stores, site, property, period)) return {};
  const whose = `Google clicks and impressions are those of all sites in ${bareHost(site.gsc_property!.trim())} together, not of ${site.domain} alone.`;
  return { whoseSearches: whose };
}

/** Whether pages of other sites in a site's property had clicks. */
export function wereOthersClicked(
  { gsc, workspace }: Stores,
  site: SiteRow,
  property: SearchProperty,
  { startDate, endDate }: Period,
): boolean {
  const linked = site.gsc_property?.trim();
  if (!linked) return false;
  const others = othersWith(workspace, site, 'domain', bareHost(linked)).filter(
    ({ domain }) => bareHost(domain) !== bareHost(site.domain) && gscPropertyMatchesDomain(linked, domain),
  );
  const addresses = others.flatMap((other) => pageAddresses(other, ''));
  // To find none of no pages, all days would be read.
  if (addresses.length === 0) return false;
  if (wereClicked(gsc, property, { at: addresses }, startDate, endDate)) return true;
  // The subdomains of a business that have no site of their own are its, not those of a site beside them.
  const isBelowAnother = others.some((other) => bareHost(site.domain).endsWith(`.${bareHost(other.domain)}`));
  return (
    isBelowAnother && wereClicked(gsc, property, { besides: pageAddresses(site, '') }, startDate, endDate)
  );
}

/** The same for visits. Google Analytics doesn't tell one site's from another's. */
export function whoseVisits(workspace: WorkspaceStore, site: SiteRow): WhoseVisits {
  const property = linkedGa4PropertyId(site.ga4_property_id);
  const isShared =
    property !== '' &&
    othersWith(workspace, site, 'ga4_property_id', property).some(
      (other) => linkedGa4PropertyId(other.ga4_property_id) === property,
    );
  if (!isShared) return {};
  const whose = `Visits are those of all sites in one Google Analytics property, not of ${site.domain} alone.`;
  return { whoseVisits: whose };
}

/** The few that may share a property. To read all of hundreds of sites for each of them would take seconds. */
function othersWith(
  { db }: WorkspaceStore,
  { site_uid: siteUid }: SiteRow,
  column: 'domain' | 'ga4_property_id',
  text: string,
): SiteRow[] {
  return all(
    db,
    `SELECT * FROM sites WHERE site_uid <> :siteUid AND instr(${column}, :text) AND ${NOT_BEING_PURGED}`,
    { siteUid, text },
  );
}
