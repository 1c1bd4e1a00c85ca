import { areaParts } from '#gsc-segments/area-parts.ts';
import { wordsInFull } from '#gsc-segments/phrases.ts';
import { isPlace } from '#gsc-segments/place-names.ts';
import { kmToNearest, namesIn, PLACES, type Place, placesNamed } from '#gsc-segments/places.ts';
import { WIDE_PLACES } from '#gsc-segments/states.ts';
import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import { placesAmong } from './suburb-names.ts';
import { readOnce } from './words.ts';

/** Where the business works, as a record tells it in a list, an address or a sentence. */
export interface ServedArea {
  /** What stands between its commas, for places that no table has. */
  parts: readonly string[];
  /** The places that it names, and their cities. */
  places: ReadonlySet<string>;
  /** The same places on the map. Several can be called alike. */
  onMap: readonly (readonly Place[])[];
}

const DENIES = /\b(?:no(?!\.? ?\d| (?:charge|fee|cost))|not|never|except|excluding|outside)\b|n['’]t\b/i;

/** An audit reads each fact three times: as it is, as it was, and beside unconfirmed ones. */
export const areaOf = readOnce((record): ServedArea => {
  const written = areaParts(record.split(/(?<=\.)\s/).filter((sentence) => !DENIES.test(sentence)));
  const parts = written.map(wordsInFull);
  const places = new Set(written.flatMap(placesAmong));
  // The map lacks suburbs where hardly anybody lives, but many work: who is in Malaga is in Perth. A name that other states
  // have as well is left to the map, which knows them all.
  const isOnlyIn = (state: string, name: string) =>
    (PLACES.get(wordsInFull(name)) ?? []).every((each) => each.state === state);
  const cities = AU_LOCALITIES.filter(({ name, state }) => places.has(name) && isOnlyIn(state, name));
  const named = placesNamed(namesIn(parts.join(' , ').split(' '))).places;
  return {
    parts,
    places: new Set([...places, ...cities.map(({ metro }) => metro)].map(wordsInFull)),
    onMap: named.filter(({ name, isSure }) => isSure || parts.includes(name)).map((each) => each.places),
  };
});

/** Finds the areas that a place is in. A region or city is where the middle of one of their places lies. */
export function areaWith(place: string, areas: readonly ServedArea[]): (area: ServedArea) => boolean {
  const isNamed = ({ parts, places }: ServedArea) =>
    places.has(place) || (!isPlace(place) && parts.some((part) => ` ${part} `.includes(` ${place} `)));
  if (!WIDE_PLACES.includes(place)) return isNamed;

  const region = PLACES.get(place) ?? [];
  const states = areas.flatMap(({ onMap }) =>
    onMap.flatMap((alike) => [...new Set(alike.map(({ state }) => state))]),
  );
  const served = Map.groupBy(states, (state) => state);
  const servedBeside = ({ state }: Place) => served.get(state)!.length;
  const isWithin = (alike: readonly Place[]) => {
    // Who works in Ashfield and Croydon means Sydney's, not Perth's Ashfield and Melbourne's Croydon.
    const most = Math.max(...alike.map(servedBeside));
    const meant = alike.filter((each) => servedBeside(each) === most);
    return meant.some((each) => kmToNearest({ ...each, km: 0 }, region) === 0);
  };
  return (area) => isNamed(area) || area.onMap.some(isWithin);
}
