import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { getSite, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { countryOf, searchScope } from '../../sites/search-scope.ts';

/** What is collected for a site: its present property, and searches from its own country. */
export interface SearchTarget {
  siteUid: string;
  property: string;
  sourceId: number;
  filterScope: string;
  country: string | undefined;
}

export function noProperty(): AppError {
  return new AppError(
    'conflict',
    'The site has no Search Console property.',
    {},
    "Choose one in the site's settings, under Profile and data sources.",
  );
}

/** Null when the site has no Search Console property. */
export async function searchTarget(service: ServiceContext, site: SiteRow): Promise<SearchTarget | null> {
  const siteUid = site.site_uid;
  const property = site.gsc_property?.trim();
  if (!property) return null;
  const source = getCurrentSource(service.stores.gsc, siteUid);
  const at = isoUtcNow();
  const sourceId =
    source?.property === property
      ? source.source_id
      : await service.storeWork.write('useSearchProperty', { siteUid, property, at });
  return { siteUid, property, sourceId, filterScope: searchScope(site), country: countryOf(site) };
}

/** Whether the site still wants these figures. Its settings may change, or it may go, while they are collected. */
export function isWanted({ stores }: Stored, target: SearchTarget): boolean {
  const site = getSite(stores.workspace, target.siteUid);
  return site?.gsc_property?.trim() === target.property && searchScope(site) === target.filterScope;
}
