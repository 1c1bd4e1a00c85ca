/*
 * Reshapes the local maps answer for the window. The observations are first indexed by target id,
 * then each target is joined to its own; a target without one stays in the list with null
 * readings.
 */
import type { LocalMaps } from '#bridge/records/local-maps.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { RankObservationRecord } from '#shared/daemon-registry/outputs/tracked-queries.ts';
import { listIn } from '../list-in.ts';
import { activeQueries } from './active-queries.ts';
import { rankProvenance } from './rank-provenance.ts';

export function toLocalMapsDto(answer: DaemonOutput<'site.localMaps'>): LocalMaps {
  const latest = new Map<number, RankObservationRecord>();
  for (const seen of answer.latestByTarget) {
    // The first observation of a target wins, so order matters if one appears twice. Those without
    // a target id can't be joined and are skipped.
    if (seen.target_id !== null && !latest.has(seen.target_id)) latest.set(seen.target_id, seen);
  }
  const { gridCenter } = answer;
  return {
    siteUid: answer.siteUid,
    hasGbp: answer.hasGbp,
    hasLocalGrid: answer.hasLocalGrid,
    isSabHiddenAddress: answer.isSabHiddenAddress,
    targets: answer.targets.map((target) => {
      // The place falls back with ||, so a blank label or coordinate also yields to the
      // observation's. The readings use ??, which lets a 0 through.
      const seen = latest.get(target.id);
      return {
        id: target.id,
        queryText: target.query_text,
        kind: target.kind,
        locationLabel: target.location_name || seen?.location_label || null,
        locationCoordinate: target.location_coordinate || seen?.location_coordinate || null,
        latestRankPos: seen?.rank_pos ?? null,
        latestObservedDate: seen?.observed_date ?? null,
        ownRating: seen?.own_rating ?? null,
        ownReviews: seen?.own_reviews ?? null,
        top3Competitors: listIn<unknown>(seen?.top3_competitors_json).slice(0, 3).map(toCompetitor),
        provenance: rankProvenance('dfs_maps', seen),
      };
    }),
    gridCostPreview: null,
    gridCenter: gridCenter && {
      label: gridCenter.label,
      lat: gridCenter.lat,
      lng: gridCenter.lng,
      radiusKm: gridCenter.radiusKm,
      gridSize: gridCenter.gridSize,
    },
    mapsQueries: activeQueries(answer.targets.filter(({ kind }) => kind === 'maps_grid')),
  };
}

/**
 * The element comes from stored JSON and may be anything. One that isn't an object, or a field of
 * the wrong type, gives nulls instead of an error.
 */
function toCompetitor(element: unknown) {
  const fields = (typeof element === 'object' && element ? element : {}) as Record<string, unknown>;
  const text = (name: string) => (typeof fields[name] === 'string' ? fields[name] : null);
  const number = (name: string) => (typeof fields[name] === 'number' ? fields[name] : null);
  // Two spellings are accepted: title "A" with rank_absolute 3 gives name "A" and rank 3, but a
  // rank stored as the text "3" gives null.
  return {
    name: text('name') ?? text('title'),
    rank: number('rank') ?? number('rank_absolute'),
    rating: number('rating'),
    reviews: number('reviews'),
  };
}
