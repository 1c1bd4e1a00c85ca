import { inFull } from '#shared/localities/in-full.ts';
import { remembered } from '#shared/remembered.ts';
import { phraseFinder } from './phrases.ts';
import { kmToNearest, namesIn, type Place, placesMeant, statesIn } from './places.ts';
import { readAreas, type ServedAreas } from './read-areas.ts';

/** Whether words name a place where a business works, or only such where it doesn't. */
type FindArea = (words: string[]) => 'served' | 'elsewhere' | null;

const ELSEWHERE_KM = 25;

/** Tells searches by the places where a business works, as its owner typed them. */
export function areaFinder(areas: readonly string[]): FindArea {
  const served = readAreas(areas);
  const onMap = mapFinder(served);
  const isTyped = phraseFinder(served.typed);
  return (words) => {
    const inOneSpelling = words.map(inFull);
    return onMap(inOneSpelling) ?? (isTyped(inOneSpelling) ? 'served' : null);
  };
}

function mapFinder({ places: servedPlaces, states: servedStates, leftOut, reachKm }: ServedAreas): FindArea {
  // Nothing is elsewhere for a business that nobody finds on the map.
  if (servedPlaces.length === 0 && servedStates.size === 0) return () => null;
  const elsewhereKm = Math.max(ELSEWHERE_KM, 2 * reachKm);
  const kmTo = (place: Place) => {
    if (leftOut.has(place)) return Infinity;
    return servedStates.has(place.state) ? 0 : kmToNearest(place, servedPlaces);
  };
  const kmToAny = remembered((places: readonly Place[]) => Math.min(...places.map(kmTo)));
  const ofStates = (states: readonly string[]) => {
    if (states.some((state) => servedStates.has(state))) return 'served';
    return servedPlaces.some(({ state }) => states.includes(state)) ? null : 'elsewhere';
  };
  return (words) => {
    const names = namesIn(words);
    if (names.length === 0) return null;
    const states = statesIn(names);
    const towns = names.map((name) => placesMeant(name, states)).filter((places) => places.length > 0);
    if (towns.length === 0) return ofStates(states);
    if (towns.some((places) => kmToAny(places) <= reachKm)) return 'served';
    // "Tyres sale" is no search in Sale, but "tyres sale vic" is.
    const isPlace = (places: readonly Place[]) => states.length > 0 || places.some(({ isWord }) => !isWord);
    return towns.some((places) => isPlace(places) && kmToAny(places) > elsewhereKm) ? 'elsewhere' : null;
  };
}
