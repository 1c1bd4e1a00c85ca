import { sumOf } from '#shared/sum.ts';
import { placeWords } from './phrases.ts';
import {
  kmToNearest,
  namesIn,
  type Place,
  type PlaceName,
  placesMeant,
  placesShortenedTo,
  statesIn,
} from './places.ts';
import { areaParts } from './segment-rules.ts';
import { STATES } from './wide-places.ts';

/** Where a business works. */
export interface ServedAreas {
  places: readonly Place[];
  states: ReadonlySet<string>;
  /** As in "no Queanbeyan" */
  leftOut: ReadonlySet<Place>;
  /** How far beside its places it works, from edge to edge */
  reachKm: number;
  /** The places as they were typed, since no table has all */
  typed: readonly string[];
}

const ALL_STATES = [...Object.keys(STATES), 'ACT'];

const BESIDE_KM = 3;
const AROUND_KM = 15;
/** What may be a place or not is one so near to those that surely are. */
const TOGETHER_KM = 200;

const MORE_THAN_TOWNS =
  /\b(?:to|all|any\w*|every\w*|whole|across|throughout|around|surround\w*|beyond|between|greater|metro|areas?|regions?|districts?|suburbs|\w*wide|inner|outer|upper|lower|(?:north|south|east|west)(?:ern)?(?: ?side)?)\b/g;
/** Beside these, a state isn't meant as a whole: "northern NSW". */
const PART_OF_STATE = /\b(?:(?:north|south|east|west)\w*|central|coast|around|surround\w*)\b/;
const COUNTRY = /\b(?:australia|nation)/;
const SMALL_WORDS = /\b(?:in|of|over|the)\b/g;
const TYPED_KM = /\b(\d+) ?k(?:l?m?s?|ilomet\w+)\b/;
const LEAVES_OUT = /\b(?:no(?! \d)|not|dont|wont|except|excl\w*)\b/;
const LEAST_LETTERS = 4;

/** Finds the places in what an owner typed, as in "Wagga, Junee + surrounds" or "within 30 km of Ballarat". */
export function readAreas(areas: readonly string[]): ServedAreas {
  const parts = areaParts(areas).map((part) => readPart(placeWords(part).join(' ')));
  const mentions = parts.flatMap((part) => part.mentions);
  const sure = mentions.filter(({ isSure }) => isSure).map((mention) => mention.places);
  const places = mentions.flatMap((mention) => {
    const others = sure.filter((alike) => alike !== mention.places);
    const place = nearestTo(others, mention.places);
    const isLikely = sure.length > 0 ? kmToNearest(place, others.flat()) < TOGETHER_KM : mention.isAlone;
    return mention.isSure || isLikely ? place : [];
  });
  const speaksOfMore = parts.some(({ isWide }) => isWide);
  return {
    places,
    // "Fremantle, WA" isn't all of that state.
    states: new Set(
      parts.flatMap(({ wholeStates, isWide }) =>
        wholeStates.filter((state) => isWide || places.every((place) => place.state !== state)),
      ),
    ),
    leftOut: new Set(parts.flatMap((part) => part.leftOut.map((alike) => nearestTo([places], alike)))),
    reachKm: Math.max(0, ...parts.map(({ typedKm }) => typedKm)) || (speaksOfMore ? AROUND_KM : BESIDE_KM),
    typed: parts.map(({ typed }) => typed),
  };
}

function readPart(part: string) {
  const [said = '', unsaid = ''] = part.split(LEAVES_OUT).map((text) => text.trim());
  const names = namesIn(said.split(' '));
  const towns = names.filter(({ state }) => !state);
  const states = statesIn(names);
  const others = withoutNames(said, names);
  const rest = others.replace(MORE_THAN_TOWNS, '');
  const shortForms = rest.split(' ').filter((word) => word.length >= LEAST_LETTERS);
  const isWide = rest !== others;
  const isPartOfState = towns.length > 0 || (states.length > 0 && PART_OF_STATE.test(others));
  const wholeStates = isPartOfState ? [] : states;
  return {
    wholeStates: isWide && COUNTRY.test(others) ? ALL_STATES : wholeStates,
    mentions: [
      ...towns.map((name) => ({
        places: placesMeant(name, states),
        isSure: states.length > 0 || name.places.some(({ isWord }) => !isWord),
        isAlone: name.words.join(' ') === said,
      })),
      ...shortForms.map((word) => ({
        places: placesShortenedTo(word),
        isSure: false,
        isAlone: word === said,
      })),
    ].filter(({ places }) => places.length > 0),
    leftOut: namesIn(unsaid.split(' ')).flatMap(({ places }) => (places.length > 0 ? [places] : [])),
    isWide,
    typedKm: Number(TYPED_KM.exec(others)?.[1] ?? 0),
    // A name stays whole: the "rocks" of South West Rocks are no place.
    typed: isPartOfState ? said : rest.replace(SMALL_WORDS, ''),
  };
}

function withoutNames(text: string, names: readonly PlaceName[]): string {
  return names.reduce((rest, { words }) => rest.replace(` ${words.join(' ')} `, '  '), ` ${text} `);
}

/** Of places called alike, the one nearest to all others, or else the largest. */
function nearestTo(others: readonly (readonly Place[])[], alike: readonly Place[]): Place {
  const apart = (place: Place) => sumOf(others, (places) => kmToNearest(place, places));
  const [nearest] = alike
    .map((place) => ({ place, km: apart(place) }))
    .sort((a, b) => a.km - b.km || b.place.km - a.place.km);
  return nearest!.place;
}
