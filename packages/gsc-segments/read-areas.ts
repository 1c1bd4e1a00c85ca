import {
  kmToNearest,
  namesIn,
  type Place,
  placesMeant,
  placesShortenedTo,
  placeWords,
  statesIn,
} from './places.ts';
import { areaParts } from './segment-rules.ts';

/** Where a business works. */
export interface ServedAreas {
  places: readonly Place[];
  states: ReadonlySet<string>;
  /** As in "no Queanbeyan" */
  leftOut: ReadonlySet<Place>;
  /** How far beside its places it works, from edge to edge */
  reachKm: number;
  /** What was typed, where no table calls a place so */
  otherNames: readonly string[];
}

const BESIDE_KM = 3;
const AROUND_KM = 15;
/** What may be a place is one so near to those that were surely typed. */
const TOGETHER_KM = 100;

const MORE_THAN_TOWNS =
  /\b(?:to|all|any\w*|every\w*|around|surround\w*|beyond|between|greater|metro|areas?|regions?|districts?|suburbs|inner|outer|upper|lower|(?:north|south|east|west)(?:ern)?(?: ?side)?)\b/g;
const TYPED_KM = /\b(\d+) ?k(?:ms?|ilomet\w+)\b/;
const LEAVES_OUT = /\b(?:no|not|except|excluding)\b/;
const LEAST_LETTERS = 4;

/** Finds the places in what an owner typed, as in "Wagga, Junee + surrounds" or "within 30 km of Ballarat". */
export function readAreas(areas: readonly string[]): ServedAreas {
  const parts = areaParts(areas).map((part) => readPart(placeWords(part).join(' ')));
  const mentions = parts.flatMap((part) => part.mentions);
  const sure = mentions.filter(({ isSure }) => isSure).flatMap(({ places }) => places);
  const meant = parts.map((part) =>
    part.mentions.flatMap((mention) => {
      const others = mentions.filter((other) => other !== mention).map((other) => other.places);
      const place = nearestTo(others, mention.places);
      const isMeant =
        mention.isSure || (sure.length > 0 ? kmToNearest(place, sure) < TOGETHER_KM : mention.isAlone);
      return isMeant ? place : [];
    }),
  );
  const places = meant.flat();
  const speaksOfMore = parts.some(({ isWide }) => isWide);
  return {
    places,
    // "Fremantle, WA" isn't all of that state.
    states: new Set(
      parts.flatMap(({ states, isWide }) =>
        states.filter((state) => isWide || places.every((place) => place.state !== state)),
      ),
    ),
    leftOut: new Set(parts.flatMap((part) => part.leftOut.map((named) => nearestTo([places], named)))),
    reachKm: Math.max(0, ...parts.map(({ typedKm }) => typedKm)) || (speaksOfMore ? AROUND_KM : BESIDE_KM),
    otherNames: parts.flatMap(({ said, isState, isListed }, at) =>
      isState || (isListed && meant[at]!.length > 0) ? [] : said,
    ),
  };
}

function readPart(part: string) {
  const [said = '', without = ''] = part.split(LEAVES_OUT).map((text) => text.trim());
  const names = namesIn(said.split(' '));
  const states = statesIn(names);
  const rest = names.reduce((text, { words }) => text.replace(` ${words.join(' ')} `, '  '), ` ${said} `);
  const shortForms = rest
    .replace(MORE_THAN_TOWNS, '')
    .split(/ +/)
    .filter((word) => word.length >= LEAST_LETTERS);
  const named = names.filter(({ state }) => !state).map((name) => placesMeant(name, states));
  return {
    said: said.replace(MORE_THAN_TOWNS, '').replace(/\b(?:of|over|in|the)\b/g, ''),
    states,
    isState: states.length > 0 && named.length === 0,
    isListed: named.length > 0,
    mentions: [
      ...named.map((places) => ({ places, isSure: places.some(({ isWord }) => !isWord) })),
      ...shortForms.map((word) => ({ places: placesShortenedTo(word), isSure: false })),
    ]
      .filter(({ places }) => places.length > 0)
      .map((mention, _, { length }) => ({ ...mention, isAlone: length === 1 })),
    leftOut: namesIn(without.split(' ')).flatMap(({ places }) => (places.length > 0 ? [places] : [])),
    isWide: rest.search(MORE_THAN_TOWNS) >= 0,
    typedKm: Number(TYPED_KM.exec(rest)?.[1] ?? 0),
  };
}

/** Of places called alike, the one nearest to all others, or else the largest. */
function nearestTo(others: readonly (readonly Place[])[], alike: readonly Place[]): Place {
  const apart = (place: Place) => others.reduce((sum, places) => sum + kmToNearest(place, places), 0);
  return alike.toSorted((a, b) => apart(a) - apart(b) || b.km - a.km)[0]!;
}
