import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import type { GeoGridCompetitorEntry, GeoGridSnapshot } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { sum } from '#shared/timeline/known-values.ts';
import { averageRank, type StoredGrid } from './stored-grids.ts';

type Series = GeoGridSnapshot['competitorHistory'][number];

/** With the site itself as many as a chart can show apart. */
const MOST_RIVALS = 3;

interface Seen extends GeoGridCompetitorEntry {
  date: string;
  key: string;
}

/** Only the first three of a point are stored, so a rival that isn't among them stood there at best. */
const BEST_UNSEEN_PLACE = 4;

/** The site's average place from grid to grid, then that of the rivals seen most often among the first three. */
export function rankHistory(site: SiteRow, grids: readonly StoredGrid[]): Series[] {
  if (grids.length === 0) return [];
  const own: Series = {
    name: site.name,
    isOwnSite: true,
    points: grids.map(({ date, pins }) => ({
      date,
      avgRank: averageRank(pins),
      top3Pins: pins.filter(({ rankPos }) => rankPos !== null && rankPos <= 3).length,
    })),
  };
  const ownDomain = normalizeDomain(site.url);
  const ownListings = new Set(
    grids.flatMap(({ pins }) => pins.flatMap(({ matchedCid }) => matchedCid ?? [])),
  );
  const seen = grids.flatMap(({ date, pins }) =>
    pins.flatMap(({ top3Competitors }) =>
      top3Competitors
        .flatMap((rival): Seen[] => {
          const domain = normalizeDomain(rival.domain);
          const key = rival.cid || domain || rival.title;
          const isOwn = (domain && domain === ownDomain) || (rival.cid && ownListings.has(rival.cid));
          return key && !isOwn ? [{ ...rival, date, key }] : [];
        })
        // A business can be listed twice at one point.
        .filter(({ key }, at, all) => all.findIndex((rival) => rival.key === key) === at),
    ),
  );
  const rivals = [...Map.groupBy(seen, ({ key }) => key).values()]
    .sort((a, b) => b.length - a.length)
    .slice(0, MOST_RIVALS);
  const pointsOn = new Map(
    grids.map(({ date, pins }) => [date, pins.filter((pin) => pin.top3Competitors.length > 0).length]),
  );
  return [own, ...rivals.map((sightings) => seriesOf(sightings, pointsOn))];
}

/** A rival that leads at a few points and is nowhere else must not look better than a site that is found everywhere. */
function seriesOf(sightings: Seen[], pointsOn: ReadonlyMap<string, number>): Series {
  const { title, domain, key } = sightings.at(-1)!;
  const byDate = Map.groupBy(sightings, ({ date }) => date);
  return {
    name: title ?? domain ?? key,
    isOwnSite: false,
    points: [...byDate].map(([date, there]) => {
      const places = there.flatMap(({ position }) => position ?? []);
      const unseen = pointsOn.get(date)! - there.length;
      return {
        date,
        avgRank:
          places.length === 0 ? null : (sum(places) + unseen * BEST_UNSEEN_PLACE) / (places.length + unseen),
        top3Pins: there.length,
      };
    }),
  };
}
