import { offsetKm } from '#shared/flat-map.ts';
import type { LatLng } from '#shared/localities/au-localities.ts';
import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import towns from '#shared/localities/au-towns.json' with { type: 'json' };
import { phraseFinder, wordsInFull } from './phrases.ts';
import { STATES } from './states.ts';

/** A town, a suburb or a region. */
export interface Place {
  state: string;
  center: LatLng;
  /** How far it reaches from there */
  km: number;
  /** Whether its name alone can mean something else: a thing as "Sale", a person, another city's "Eastern Suburbs" */
  isWord: boolean;
}

/** A name that some words hold, with all places that it can mean there. */
export interface NamedPlaces {
  name: string;
  places: readonly Place[];
  /** Whether it surely means one of them: "tyres sale" is no search in Sale, but "tyres sale vic" is. */
  isSure: boolean;
}

type Row = readonly [name: string, state: string, lat: number, lng: number, size: number, isWord?: number];

/** All places by their names. */
export const PLACES: ReadonlyMap<string, readonly Place[]> = allPlaces();
/** The names of places and states that some words hold. */
export const namesIn = phraseFinder([...PLACES.keys(), ...STATES.keys()]);

/** What names that stand together mean. */
export function placesNamed(names: readonly string[]): { places: NamedPlaces[]; states: string[] } {
  const states = names.flatMap((name) => STATES.get(name) ?? []);
  const places = names.flatMap((name) => {
    const alike = PLACES.get(name) ?? [];
    // "Manly NSW" isn't the one in Brisbane.
    const meant = states.length > 0 ? alike.filter(({ state }) => states.includes(state)) : alike;
    // Many "close the gap", and few of them in Brisbane.
    const isOnlyPlace = !name.startsWith('the ') && alike.some(({ isWord }) => !isWord);
    const isSure = states.length > 0 || isOnlyPlace;
    return meant.length > 0 ? { name, places: meant, isSure } : [];
  });
  return { places, states };
}

/** From edge to edge. */
export function kmToNearest(from: Place, places: readonly Place[]): number {
  return Math.min(
    ...places.map(({ center, km }) => {
      const { east, north } = offsetKm(...from.center, ...center);
      return Math.max(0, Math.hypot(east, north) - from.km - km);
    }),
  );
}

function allPlaces(): Map<string, Place[]> {
  const all = new Map<string, Place[]>();
  const add = ([name, state, lat, lng, , isWord]: Row, km: number) => {
    const place: Place = { state, center: [lat, lng], km, isWord: isWord === 1 };
    const inFull = wordsInFull(name);
    // "Pt Augusta" is a port, and "Pt Cook" a point.
    for (const spelling of new Set([inFull, inFull.replace(/^(?:port|point) /, 'pt ')])) {
      all.getOrInsertComputed(spelling, () => []).push(place);
    }
  };
  for (const row of regions as unknown as Row[]) add(row, row[4]);
  // Four million people live within some 30 km, ten thousand within less than two.
  for (const row of towns as unknown as Row[]) add(row, Math.sqrt(row[4]) / 2);
  return all;
}
