import { offsetKm } from '#shared/flat-map.ts';
import type { LatLng } from '#shared/localities/au-localities.ts';
import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import towns from '#shared/localities/au-towns.json' with { type: 'json' };
import { withoutAdded } from '#shared/localities/place-names.ts';
import { placeWords } from './phrases.ts';
import { STATES } from './wide-places.ts';

/** A town, a suburb or a region. */
export interface Place {
  state: string;
  center: LatLng;
  /** How far it reaches from there */
  km: number;
  /** Whether its name alone can mean something else: a thing as "Sale", a person, another city's "Eastern Suburbs" */
  isWord: boolean;
}

/** A name with all that is called so. */
export interface PlaceName {
  words: readonly string[];
  places: readonly Place[];
  byState: ReadonlyMap<string, readonly Place[]>;
  /** The state of that name, if one has it */
  state: string | null;
}

type Row = readonly [name: string, state: string, lat: number, lng: number, size: number, isWord?: number];

const MOST_ALIKE = 10;

const NAMES = allNames();
const BY_FIRST_WORD = Map.groupBy(NAMES, ({ words }) => words[0]!);

/** The names that words hold, the longest first: "North Sydney" isn't Sydney. */
export function namesIn(words: readonly string[]): PlaceName[] {
  const found: PlaceName[] = [];
  for (let at = 0; at < words.length; at += 1) {
    const name = BY_FIRST_WORD.get(words[at]!)?.find(({ words: own }) =>
      own.every((word, offset) => words[at + offset] === word),
    );
    if (!name) continue;
    found.push(name);
    at += name.words.length - 1;
  }
  return found;
}

export function statesIn(names: readonly PlaceName[]): string[] {
  return names.flatMap(({ state }) => state ?? []);
}

/** The places that a name means beside some states: "Manly NSW" isn't the one in Brisbane. */
export function placesMeant({ places, byState }: PlaceName, states: readonly string[]): readonly Place[] {
  if (states.length === 0) return places;
  const state = states.find((each) => byState.has(each));
  return state === undefined ? [] : byState.get(state)!;
}

/**
 * What people shorten to a word: "Alice" is Alice Springs, and "the Tablelands" are those of Atherton. "Park" could be
 * anywhere.
 */
export function placesShortenedTo(word: string): Place[] {
  const alike = NAMES.filter(({ words }) => words[0]!.startsWith(word) || words.at(-1) === word);
  return alike.length > MOST_ALIKE ? [] : alike.flatMap(({ places }) => places);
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

function allNames(): PlaceName[] {
  const rows = [
    ...(regions as unknown as Row[]).flatMap((row) => placeNamed(row, row[4])),
    // Four million people live within some 30 km, ten thousand within less than two.
    ...(towns as unknown as Row[]).flatMap((row) => placeNamed(row, Math.sqrt(row[4]) / 2)),
  ];
  const places = [...Map.groupBy(rows, ({ name }) => name)].map(([name, alike]): PlaceName => {
    const places = alike.map(({ place }) => place);
    return {
      words: name.split(' '),
      places,
      byState: Map.groupBy(places, ({ state }) => state),
      state: null,
    };
  });
  const states = Object.entries(STATES).flatMap(([state, names]) =>
    names.map((name): PlaceName => ({ words: name.split(' '), places: [], byState: new Map(), state })),
  );
  return [...places, ...states].sort((a, b) => b.words.length - a.words.length);
}

function placeNamed([name, state, lat, lng, , isWord]: Row, km: number): { name: string; place: Place }[] {
  const place: Place = { state, center: [lat, lng], km, isWord: isWord === 1 };
  const inFull = placeWords(withoutAdded(name)).join(' ');
  // "Pt Augusta" is a port, and "Pt Cook" a point.
  const spellings = new Set([inFull, inFull.replace(/^(?:port|point) /, 'pt ')]);
  return [...spellings].map((spelling) => ({ name: spelling, place }));
}
