import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { nameFinder, titleTest } from '#gsc-segments/business-names.ts';
import type { GeoGridCompetitorEntry, GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { ownAddresses } from '../sites/own-hosts.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { areaOf, isSameArea } from './grid-area.ts';
import { type RivalRanks, rivalKey } from './rival-ranks.ts';
import { averageRank, countAmongFirst, type StoredGrid, type StoredPin } from './stored-grids.ts';

type Series = GeoGridSnapshot['competitorHistory'][number];
type RanksAt = (date: string, pin: StoredPin) => RivalRanks | undefined;

/** With the site itself as many as a chart can show apart. */
const MOST_RIVALS = 3;
/** So many of a point are always known. A rival that isn't among them stood behind them, or nowhere if they are fewer. */
const FIRST_KNOWN = 3;

/**
 * The site's average rank from grid to grid over the area that is shown, then that of the rivals seen most often among
 * the first three. In another town, or within another radius, a rank tells of no change.
 */
export function rankHistory(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  { grids, shown }: { grids: readonly StoredGrid[]; shown: StoredGrid },
  ranksAt: RanksAt,
): Series[] {
  const area = areaOf(shown.pins);
  const comparable = grids.filter(({ pins }) => isSameArea(areaOf(pins), area));
  // Of two sizes on one day, the one that was asked for last.
  const ofDays = [...new Map(comparable.map((grid) => [grid.date, grid])).values()];
  const own: Series = {
    name: site.name,
    isOwnSite: true,
    points: ofDays.map(({ date, pins }) => ({
      date,
      avgRank: averageRank(pins),
      top3Pins: countAmongFirst(pins, 3),
    })),
  };
  const ownListings = new Set(
    grids.flatMap(({ pins }) => pins.flatMap(({ matchedCid }) => matchedCid ?? [])),
  );
  const isOwnAddress = ownAddresses(stores, site);
  const places = listSiteLocations(stores.workspace, site.site_uid, true);
  // A rival can be called "Workshop" as a place is, but hardly "Tidewell Belmont".
  const branches = places.map(({ label }) => label).filter(nameFinder([site.name]));
  const isOwnName = titleTest(site.name, ...branches);
  const isOwn = ({ cid, domain, title }: GeoGridCompetitorEntry) =>
    isOwnAddress(domain) || (cid && ownListings.has(cid)) || isOwnName(title ?? '');
  const leaders = ofDays
    .flatMap(({ pins }) => pins.flatMap(({ top3Competitors }) => top3Competitors))
    .filter((rival) => !isOwn(rival) && rivalKey(rival));
  const rivals = [...Map.groupBy(leaders, (rival) => rivalKey(rival)!)]
    .sort(([, a], [, b]) => b.length - a.length)
    .slice(0, MOST_RIVALS);
  return [
    own,
    ...rivals.map(([key, sightings]): Series => {
      const { title, domain } = sightings.at(-1)!;
      const points = ofDays.flatMap((grid) => pointOf(grid, key, ranksAt) ?? []);
      return { name: title ?? domain ?? key, isOwnSite: false, points };
    }),
  ];
}

/** Null for a grid that tells nothing of a rival. */
function pointOf({ date, pins }: StoredGrid, key: string, ranksAt: RanksAt): Series['points'][number] | null {
  const placeAmongFirst = ({ top3Competitors }: StoredPin) =>
    top3Competitors.findIndex((rival) => rivalKey(rival) === key);
  if (!pins.some((pin) => ranksAt(date, pin) || placeAmongFirst(pin) >= 0)) return null;
  const rankAt = (pin: StoredPin) => {
    const all = ranksAt(date, pin);
    if (all) return all.get(key) ?? null;
    const place = placeAmongFirst(pin);
    if (place >= 0) return pin.top3Competitors[place]!.position ?? place + 1;
    return pin.top3Competitors.length < FIRST_KNOWN ? null : FIRST_KNOWN + 1;
  };
  return {
    date,
    avgRank: averageRank(pins, rankAt),
    top3Pins: pins.filter((pin) => (rankAt(pin) ?? Number.POSITIVE_INFINITY) <= 3).length,
  };
}
