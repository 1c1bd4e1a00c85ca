import { all } from '#engine/storage/query.ts';
import type { RankObservationRow } from '#engine/storage/workspace/rank-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { normalizeKeyword } from '#shared/canonical-text.ts';
import type { GeoGridCompetitorEntry, GeoGridPin } from '#shared/daemon-registry/outputs/geo-grid.ts';
import { parseJson } from '#shared/parse-json.ts';
import { sum } from '#shared/sum.ts';
import { layoutInKey } from './grid-layout.ts';

/** Nobody scrolls further than that on a map, so a rank below it counts as none. */
export const LAST_RANK = 20;

export interface StoredPin extends GeoGridPin {
  /** The key by which it is tracked; null once it isn't any more. */
  key: string | null;
}

export interface StoredGrid {
  date: string;
  /** The place of business it was laid around; null when that isn't known any more. */
  locationId: string | null;
  /** Row by row, from the north-west. */
  pins: StoredPin[];
}

type Row = Pick<
  RankObservationRow,
  | 'observed_date'
  | 'location_label'
  | 'location_coordinate'
  | 'rank_pos'
  | 'matched_url'
  | 'matched_cid'
  | 'own_rating'
  | 'own_reviews'
  | 'top3_competitors_json'
> & {
  grid_row: number | null;
  grid_col: number | null;
  location_id: string | null;
  target_key: string | null;
  /** When it was last asked for. Empty where it is tracked no more. */
  asked_at: string;
};

/** Every search that the site has map grids of, as it was typed last, the one checked last first. */
export function listGridQueries(
  workspace: WorkspaceStore,
  siteUid: string,
  locationId: string | null,
): string[] {
  const typed = Map.groupBy(listTyped(workspace, siteUid, locationId), normalizeKeyword);
  return [...typed.values()].map(([latest]) => latest!);
}

/** One search may have been typed with other capitals each time. */
function listTyped({ db }: WorkspaceStore, siteUid: string, locationId: string | null): string[] {
  return all<{ query: string }>(
    db,
    `SELECT observation.query_text AS query
     FROM rank_observations AS observation LEFT JOIN tracked_targets AS target ON target.id = target_id
     WHERE observation.site_uid = :siteUid AND observation.kind = 'maps_pin'
       AND (:locationId IS NULL OR target.location_id = :locationId)
     GROUP BY query ORDER BY max(observed_date) DESC, query`,
    { siteUid, locationId },
  ).map(({ query }) => query);
}

/**
 * The grids of one search, oldest first. Two can be checked on one day, of which the one that was asked for last stands
 * last. That needn't be what was stored last: asked for again, a grid that is there already brings nothing new.
 */
export function listStoredGrids(
  workspace: WorkspaceStore,
  siteUid: string,
  query: string,
  locationId: string | null,
  since = '',
): StoredGrid[] {
  const keyword = normalizeKeyword(query);
  const typed = listTyped(workspace, siteUid, locationId).filter(
    (text) => normalizeKeyword(text) === keyword,
  );
  const rows = all<Row>(
    workspace.db,
    `SELECT observed_date, location_label, observation.location_coordinate, rank_pos, matched_url, matched_cid,
       own_rating, own_reviews, top3_competitors_json, grid_row, grid_col, location_id, target_key,
       iif(target.active, target.updated_at, '') AS asked_at
     FROM rank_observations AS observation LEFT JOIN tracked_targets AS target ON target.id = target_id
     WHERE observation.site_uid = :siteUid AND observation.kind = 'maps_pin'
       AND observation.query_text IN (SELECT value FROM json_each(:typed))
       AND (:locationId IS NULL OR location_id = :locationId) AND observed_date >= :since
     ORDER BY observed_date DESC, asked_at DESC, observation.id DESC`,
    { siteUid, typed: JSON.stringify(typed), locationId, since },
  );
  const grids = Map.groupBy(rows, (row) => `${row.observed_date} ${layoutInKey(row.target_key)}`);
  return [...grids.values()]
    .map((checks) => {
      const { observed_date: date, location_id: locationId } = checks[0]!;
      return { date, locationId, pins: pinsOf(checks) };
    })
    .reverse();
}

/**
 * Where a business stands over all points: the site's own, unless another's ranks are given. Where it isn't found, it
 * stands below all that are. A point without any business, as in the sea, says nothing. Null when it is found nowhere.
 */
export function averageRank(
  pins: readonly StoredPin[],
  rankAt: (pin: StoredPin) => number | null = ({ rankPos }) => rankPos,
): number | null {
  const ranks = pins
    .filter(({ rankPos, top3Competitors }) => rankPos !== null || top3Competitors.length > 0)
    .map(rankAt);
  if (ranks.every((rank) => rank === null)) return null;
  return sum(ranks.map((rank) => rank ?? LAST_RANK + 1)) / ranks.length;
}

/** At how many points a business is among the first so many. */
export function countAmongFirst(pins: readonly GeoGridPin[], lastRank: number): number {
  return pins.filter(({ rankPos }) => rankPos !== null && rankPos <= lastRank).length;
}

function pinsOf(checks: Row[]): StoredPin[] {
  const placed = checks.flatMap((check) => {
    // Some checks name the map's zoom after the two.
    const [lat = Number.NaN, lng = Number.NaN] = check.location_coordinate
      .split(',', 2)
      .map(Number.parseFloat);
    return Number.isFinite(lat) && Number.isFinite(lng) ? [{ check, lat, lng }] : [];
  });
  // A point whose tracked search was deleted has only its coordinates left to tell where it stood.
  const latitudes = [...new Set(placed.map(({ lat }) => lat))].sort((a, b) => b - a);
  const longitudes = [...new Set(placed.map(({ lng }) => lng))].sort((a, b) => a - b);
  const pins = new Map<string, StoredPin>();
  for (const { check, lat, lng } of placed) {
    const row = check.grid_row ?? latitudes.indexOf(lat);
    const col = check.grid_col ?? longitudes.indexOf(lng);
    // The latest of several checks on one day holds.
    pins.getOrInsert(`${row} ${col}`, {
      row,
      col,
      lat,
      lng,
      key: check.target_key,
      label: check.location_label,
      rankPos: check.rank_pos !== null && check.rank_pos <= LAST_RANK ? check.rank_pos : null,
      matchedUrl: check.matched_url,
      matchedCid: check.matched_cid,
      ownRating: check.own_rating,
      ownReviews: check.own_reviews,
      top3Competitors: competitorsOf(check.top3_competitors_json),
    });
  }
  return [...pins.values()].sort((a, b) => a.row - b.row || a.col - b.col);
}

function competitorsOf(json: string): GeoGridCompetitorEntry[] {
  const stored = parseJson(json);
  if (!Array.isArray(stored)) return [];
  return stored.slice(0, 3).flatMap((item: unknown) => {
    if (typeof item !== 'object' || item === null) return [];
    const fields = item as Record<string, unknown>;
    const text = (name: string) => (typeof fields[name] === 'string' && fields[name]) || null;
    const whole = (name: string) => (Number.isSafeInteger(fields[name]) ? (fields[name] as number) : null);
    const cid = text('cid');
    return {
      // A provider's "position" can also be the side of the page.
      position: whole('position') ?? whole('rank_group') ?? whole('rank') ?? whole('rank_absolute'),
      title: text('title') ?? text('name'),
      rating: typeof fields.rating === 'number' ? fields.rating : null,
      reviews: whole('reviews'),
      domain: text('domain'),
      ...(cid !== null && { cid }),
    };
  });
}
