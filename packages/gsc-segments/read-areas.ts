import { remembered } from '#shared/remembered.ts';
import { sumOf } from '#shared/sum.ts';
import { areaParts } from './area-parts.ts';
import { wordPattern, wordsInFull } from './phrases.ts';
import { kmToNearest, type NamedPlaces, namesIn, PLACES, type Place, placesNamed } from './places.ts';
import { STATES } from './states.ts';

/** Where a business works. */
export interface ServedAreas {
  places: readonly Place[];
  states: ReadonlySet<string>;
  /** As in "no Queanbeyan" */
  leftOut: ReadonlySet<Place>;
  /** How far beside its places it works, from edge to edge */
  reachKm: number;
  /** What was typed, since no table has all places */
  typed: readonly string[];
}

const ALL_STATES = [...STATES.values(), 'ACT'];

const BESIDE_KM = 3;
const AROUND_KM = 15;
/** What may be a place or not is one so near to those that surely are. */
const TOGETHER_KM = 200;
const LARGEST_TOWN_KM = 5;

const MORE_THAN_TOWNS = wordPattern(
  `to all any* every* whole across throughout around surround* beyond between greater metro area* region* district*
  suburbs *wide inner outer upper lower north* south* east* west*`,
);
/** Beside these, a state isn't meant as a whole: "northern NSW". */
const PART_OF_STATE = wordPattern('north* south* east* west* central coast');
const COAST = /\S+ coast\b/;
const COUNTRY = wordPattern('australia* nation*');
const SMALL_WORDS = wordPattern('in of over the');
const LEAVES_OUT = / ?\b(?:no|not|dont|wont|except|excl\w*)\b ?/;
const TYPED_KM = /\b(\d+) ?k(?:m|lm|ilomet|\b)/;

const LEAST_LETTERS = 4;
const MOST_ALIKE = 10;

/** Finds the places in what an owner typed, as in "Wagga, Junee + surrounds" or "within 30 km of Ballarat". */
export function readAreas(areas: readonly string[]): ServedAreas {
  const parts = areaParts(areas).map((part) => readPart(wordsInFull(part)));
  const named = parts.flatMap((part) => part.named);
  const sure = named.filter(({ isSure }) => isSure).map((each) => each.places);
  const typedStates = new Set(parts.flatMap((part) => part.typedStates));
  const places = named.flatMap((each) => {
    const place = nearestTo(sure, each.places, typedStates);
    const isLikely = sure.length > 0 ? kmToNearest(place, sure.flat()) < TOGETHER_KM : each.isAlone;
    return each.isSure || isLikely ? place : [];
  });
  const isWide = parts.some((part) => part.isWide);
  const holdsPlace = (states: readonly string[]) => places.some(({ state }) => states.includes(state));
  return {
    places,
    // "Fremantle, WA" isn't all of that state, nor "Sydney, Australia" all of the country.
    states: new Set(parts.flatMap((part) => (part.isWide || !holdsPlace(part.states) ? part.states : []))),
    leftOut: new Set(parts.flatMap((part) => part.leftOut.map((each) => nearestTo([places], each.places)))),
    reachKm: Math.max(0, ...parts.map(({ typedKm }) => typedKm)) || (isWide ? AROUND_KM : BESIDE_KM),
    typed: parts.map(({ typed }) => typed),
  };
}

function readPart(part: string) {
  const [said = '', unsaid = ''] = part.split(LEAVES_OUT);
  const names = namesIn(said.split(' '));
  const { places, states } = placesNamed(names);
  const ofNames = new Set(names.join(' ').split(' '));
  const others = said.split(' ').filter((word) => !ofNames.has(word));
  const isWide = others.some((word) => MORE_THAN_TOWNS.test(word));
  const rest = others.filter((word) => !MORE_THAN_TOWNS.test(word) && !SMALL_WORDS.test(word));
  const isCountry = (word: string) => COUNTRY.test(word);
  const isRegion = others.some((word) => PART_OF_STATE.test(word));
  const wholeStates = isRegion || places.length > 0 ? [] : states;
  return {
    states: others.some(isCountry) && (isWide || rest.every(isCountry)) ? ALL_STATES : wholeStates,
    // Canberra's is no state by its name alone: "act" is an everyday word too.
    typedStates: names.includes('act') ? ['ACT'] : states,
    named: [...places, ...rest.flatMap(shortenedTo)].map((each) => ({
      ...each,
      isAlone: each.name === said || (!isRegion && places.includes(each) && isTown(each)),
    })),
    leftOut: placesNamed(namesIn(unsaid.split(' '))).places,
    isWide,
    typedKm: Number(TYPED_KM.exec(said)?.[1] ?? 0),
    // A name stays whole: the "rocks" of South West Rocks are no place. Few search for "the South Coast of NSW", though.
    typed: COAST.exec(said)?.[0] ?? (isRegion || places.length > 0 ? said : rest.join(' ')),
  };
}

/** "Greater Orange" is the one in New South Wales, but many cities have "all eastern suburbs". */
function isTown({ places }: NamedPlaces): boolean {
  return places.every(({ km }) => km <= LARGEST_TOWN_KM);
}

/**
 * What people shorten to a word: "Alice" is Alice Springs, and "the Tablelands" are those of Atherton. "Park" could be
 * anywhere.
 */
function shortenedTo(word: string): NamedPlaces[] {
  // "Australia" isn't its Capital Territory, and there are many coasts that the tables lack.
  if (word.length < LEAST_LETTERS || COUNTRY.test(word) || word === 'coast') return [];
  const alike = [...PLACES].filter(([name]) => name.startsWith(`${word} `) || name.endsWith(` ${word}`));
  const places = alike.flatMap(([, each]) => each);
  return alike.length > MOST_ALIKE || places.length === 0 ? [] : [{ name: word, places, isSure: false }];
}

/**
 * Of places called alike, the one nearest to all others, or else the largest. One in a state that was typed counts as
 * nearer: "Richmond, NSW" isn't Melbourne's, but with Melbourne and Geelong it is.
 */
function nearestTo(
  others: readonly (readonly Place[])[],
  alike: readonly Place[],
  typedStates: ReadonlySet<string> = new Set(),
): Place {
  const apart = remembered(
    (place: Place) =>
      sumOf(others, (places) => kmToNearest(place, places)) +
      (typedStates.has(place.state) ? 0 : TOGETHER_KM),
  );
  return alike.toSorted((a, b) => apart(a) - apart(b) || b.km - a.km)[0]!;
}
