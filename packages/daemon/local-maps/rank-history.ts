import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { titleTest } from '#gsc-segments/business-names.ts';
import type { GeoGridCompetitorEntry, GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { sum } from '#shared/sum.ts';
import { ownAddresses } from '../sites/own-hosts.ts';
import { type RivalRanks, rivalKey } from './rival-ranks.ts';
import { averageRank, countAmongFirst, type StoredGrid, type StoredPin } from './stored-grids.ts';

type Series = GeoGridSnapshot['competitorHistory'][number];
type RanksAt = (date: string, pin: StoredPin) => RivalRanks | undefined;

/** With the site itself as many as a chart can show apart. */
const MOST_RIVALS = 3;
/** Where only the first three of a point are known, a rival that isn't among them stood there at best. */
const BEST_UNSEEN_RANK = 4;

/** The site's average rank from grid to grid, then that of the rivals seen most often among the first three. */
export function rankHistory(
  workspace: WorkspaceStore,
  site: SiteRow,
  grids: readonly StoredGrid[],
  ranksAt: RanksAt,
): Series[] {
  if (grids.length === 0) return [];
  const own: Series = {
    name: site.name,
    isOwnSite: true,
    points: grids.map(({ date, pins }) => ({
      date,
      avgRank: averageRank(pins),
      top3Pins: countAmongFirst(pins, 3),
    })),
  };
  const ownListings = new Set(
    grids.flatMap(({ pins }) => pins.flatMap(({ matchedCid }) => matchedCid ?? [])),
  );
  const isOwnAddress = ownAddresses(workspace, site);
  const isOwnName = titleTest(site.name);
  const isOwn = ({ cid, domain, title }: GeoGridCompetitorEntry) =>
    isOwnAddress(domain) || (cid && ownListings.has(cid)) || isOwnName(title ?? '');
  const leaders = grids
    .flatMap(({ pins }) => pins.flatMap(({ top3Competitors }) => top3Competitors))
    .filter((rival) => !isOwn(rival) && rivalKey(rival));
  const rivals = [...Map.groupBy(leaders, (rival) => rivalKey(rival)!)]
    .sort(([, a], [, b]) => b.length - a.length)
    .slice(0, MOST_RIVALS);
  return [
    own,
    ...rivals.map(([key, sightings]): Series => {
      const { title, domain } = sightings.at(-1)!;
      const points = grids.flatMap((grid) => pointOf(grid, key, ranksAt) ?? []);
      return { name: title ?? domain ?? key, isOwnSite: false, points };
    }),
  ];
}

/** Null for a grid that tells nothing of a rival. */
function pointOf({ date, pins }: StoredGrid, key: string, ranksAt: RanksAt): Series['points'][number] | null {
  const seen = pins
    .filter(({ top3Competitors }) => top3Competitors.length > 0)
    .map((pin) => {
      const leader = pin.top3Competitors.find((rival) => rivalKey(rival) === key);
      const all = ranksAt(date, pin);
      const rank = all ? all.get(key) : leader ? leader.position : BEST_UNSEEN_RANK;
      return { rank: rank ?? null, isLeader: leader !== undefined, isKnown: all !== undefined };
    });
  if (!seen.some(({ isLeader, isKnown }) => isLeader || isKnown)) return null;
  const ranks = seen.flatMap(({ rank }) => rank ?? []);
  return {
    date,
    avgRank: ranks.length === 0 ? null : sum(ranks) / ranks.length,
    top3Pins: ranks.filter((rank) => rank <= 3).length,
  };
}
