import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { noKnownIds } from '#engine/storage/warehouse/interned-texts.ts';
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { upsertGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { Random } from '../world/seeded/random.ts';
import { type MadeUpSite, type PageSearches, searchesOn } from './made-up-site.ts';

export interface Collected {
  first: string;
  last: string;
  /** Search Console names the pages of the last days later than their totals. */
  daysWithoutPages?: number;
  /** Only so many of the clicks come from the site's own country, by which its totals and searches are then counted. */
  shareAtHome?: number;
  /** Other businesses in the same property, each at an address of its own. */
  neighbours?: readonly MadeUpSite[];
  site?: Partial<SiteInput>;
}

type Stores = Pick<WorkspaceManager, 'gsc' | 'workspace'>;
type Row = PageSearches & { page: string };

/** Adds the site as the service has it once Search Console's days have been collected. Its neighbours aren't added. */
export function collectedSite(stores: Stores, site: MadeUpSite, collected: Collected): string {
  const { gsc, workspace } = stores;
  const { shareAtHome, neighbours = [] } = collected;
  // A shared one holds what lies below its domain.
  const property = `sc-domain:${neighbours.length > 0 ? '' : `${site.slug}.`}example`;
  const { site_uid: siteUid } = upsertSite(workspace, {
    slug: site.slug,
    name: site.slug,
    url: addressOf(site),
    gsc_property: property,
    ...(shareAtHome && { country_code: 'AU' }),
    ...collected.site,
  });
  activateSource(gsc, siteUid, property);
  collectDays(stores, siteUid, site, collected);
  return siteUid;
}

/** Adds more days of it, as time goes by. */
export function collectDays(
  { gsc, workspace }: Stores,
  siteUid: string,
  site: MadeUpSite,
  { first, last, daysWithoutPages = 0, shareAtHome, neighbours = [] }: Collected,
): void {
  const filterScope = shareAtHome ? 'country:aus' : UNFILTERED;
  const knownIds = noKnownIds();
  joinWrites(gsc.db, () => {
    for (const date of datesBetween(first, last)) {
      const rows = [site, ...neighbours].flatMap((each) =>
        searchesOn(each, date).map((row): Row => ({ ...row, page: addressOf(each) + row.path })),
      );
      const ofSite = rows.map((row) => (row.isBelow ? { ...row, impressions: 0 } : row));
      const counted = shareAtHome
        ? ofSite.filter(({ isAbroad }) => !isAbroad).map((row) => partOf(row, shareAtHome))
        : ofSite;
      const areListed = date <= addDays(last, -daysWithoutPages);
      const day = {
        siteUid,
        date,
        dataState: 'final',
        propertyAnchor: { filterScope, ...totalsOf(counted) },
        pageAnchor: totalsOf(rows),
        queries: { filterScope, rows: groupedBy('query', counted) },
        pages: { rows: areListed ? groupedBy('page', rows) : [] },
        queryPages: {
          rows: areListed ? groupedPairs(rows) : [],
        },
      };
      replaceDayBundle(gsc, day, knownIds);
    }
  });
  const property = getSite(workspace, siteUid)!.ga4_property_id;
  if (property) collectVisits(workspace, siteUid, `properties/${property}`, site, datesBetween(first, last));
}

/** Most of those who click are counted as visitors, and some come from other search engines. */
function collectVisits(
  workspace: Stores['workspace'],
  siteUid: string,
  propertyId: string,
  site: MadeUpSite,
  dates: readonly string[],
): void {
  const rows = dates.map((date) => {
    const { clicks } = searchTotals(searchesOn(site, date));
    const chance = new Random(`${site.slug} visits ${date}`);
    const visits = chance.share(clicks, 0.85) + chance.count(0.1 * clicks);
    return {
      date,
      reported: true as const,
      sessions: 2 * visits,
      engagedSessions: visits,
      keyEventsRaw: null,
      organicSessions: visits,
      aiAssistantSessions: 0,
      aiAssistantChannelSessions: 0,
      aiAssistantSourceSessions: 0,
      gbpSessions: null,
    };
  });
  upsertGa4Daily(workspace, { siteUid, propertyId, gbpSessionsStatus: 'not_configured', rows });
}

export function addressOf({ slug }: MadeUpSite): string {
  return `https://${slug}.example`;
}

function partOf(row: Row, share: number): Row {
  return { ...row, clicks: Math.round(share * row.clicks), impressions: Math.round(share * row.impressions) };
}

/** Google gives none for a day on which a site wasn't shown. */
function totalsOf(rows: readonly Row[]): { row?: Totals } {
  return rows.some(({ impressions }) => impressions > 0) ? { row: searchTotalsOf(rows) } : {};
}

function groupedBy<Key extends 'page' | 'query'>(key: Key, rows: readonly Row[]) {
  const groups = Map.groupBy(rows, (row) => row[key]);
  return [...groups].flatMap(([name, group]) =>
    name === null ? [] : [{ [key]: name, ...searchTotalsOf(group) } as { [K in Key]: string } & Totals],
  );
}

/** A search can lead people here and abroad to the same page. */
function groupedPairs(rows: readonly Row[]) {
  const named = rows.filter((row): row is Row & { query: string } => row.query !== null);
  const groups = Map.groupBy(named, ({ query, page }) => `${page} ${query}`);
  return [...groups.values()].map((group) => ({
    query: group[0]!.query,
    page: group[0]!.page,
    ...searchTotalsOf(group),
  }));
}

type Totals = ReturnType<typeof searchTotalsOf>;

function searchTotalsOf(rows: readonly Row[]) {
  const { clicks, impressions, position } = searchTotals(rows);
  return { clicks, impressions, position: position ?? 0 };
}
