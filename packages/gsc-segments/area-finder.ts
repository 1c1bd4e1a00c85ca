import { remembered } from '#shared/remembered.ts';
import { inFull, phraseFinder } from './phrases.ts';
import { kmToNearest, namesIn, type Place, placesNamed } from './places.ts';
import { readAreas, type ServedAreas } from './read-areas.ts';

/** Whether words name a place where a business works, or only such where it doesn't. */
type FindArea = (words: readonly string[]) => 'served' | 'elsewhere' | null;

const ELSEWHERE_KM = 25;

/** Tells searches by the places where a business works, as its owner typed them. */
export function areaFinder(areas: readonly string[]): FindArea {
  const served = readAreas(areas);
  const onMap = mapFinder(served);
  const findTyped = phraseFinder(served.typed);
  return (words) => {
    const inOneSpelling = words.map(inFull);
    return onMap(inOneSpelling) ?? (findTyped(inOneSpelling).length > 0 ? 'served' : null);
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
  const ofStates = (states: readonly string[]) => {
    if (states.some((state) => servedStates.has(state))) return 'served';
    return states.length === 0 || servedPlaces.some(({ state }) => states.includes(state))
      ? null
      : 'elsewhere';
  };
  // Many searches name the same places.
  const areaOf = remembered((names: string) => {
    const { places: named, states } = placesNamed(names.split('|'));
    if (named.length === 0) return ofStates(states);
    const away = named.map(({ places, isSure }) => ({ isSure, km: Math.min(...places.map(kmTo)) }));
    if (away.some(({ km }) => km <= reachKm)) return 'served';
    return away.some(({ isSure, km }) => isSure && km > elsewhereKm) ? 'elsewhere' : null;
  });
  return (words) => areaOf(namesIn(words).join('|'));
}
