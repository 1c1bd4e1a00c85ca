/*
 * Turns the areas an owner typed into a test for the words of a search. Names without a place on
 * the map are tried first, then states, then distances from the served places. One served place
 * settles the answer, whatever else is named.
 */
import { inFull } from '#shared/localities/place-names.ts';
import { remembered } from '#shared/remembered.ts';
import { phraseFinder } from './phrases.ts';
import { kmToNearest, namesIn, type Place, placesMeant, statesIn } from './places.ts';
import { readAreas } from './read-areas.ts';

const ELSEWHERE_KM = 25;

/** Tells whether a search's words name a place where the business works, or only such where it doesn't. */
export function areaTest(
  areas: readonly string[],
): (words: readonly string[]) => 'served' | 'elsewhere' | null {
  const served = readAreas(areas);
  const namesOther = phraseFinder(served.otherNames);
  // Without a place or state to measure from, no search can be called elsewhere.
  const isKnown = served.places.length > 0 || served.states.size > 0;
  // Between reach and this limit the answer stays null: with a reach of 40 km, a place 60 km away
  // is neither, and one beyond 80 km is elsewhere.
  const elsewhereKm = Math.max(ELSEWHERE_KM, 2 * served.reachKm);
  const kmTo = (place: Place) => {
    // Infinity keeps a left-out place from being served, even in a served state.
    if (served.leftOut.has(place)) return Infinity;
    return served.states.has(place.state) ? 0 : kmToNearest(place, served.places);
  };
  const kmToAny = remembered((places: readonly Place[]) => Math.min(...places.map(kmTo)));

  return (typed) => {
    const words = typed.map(inFull);
    if (namesOther(words)) return 'served';
    const names = isKnown ? namesIn(words) : [];
    if (names.length === 0) return null;
    const states = statesIn(names);
    if (states.length === names.length) {
      if (states.some((state) => served.states.has(state))) return 'served';
      // A state that holds a served place doesn't tell which part is meant.
      return served.places.some(({ state }) => states.includes(state)) ? null : 'elsewhere';
    }
    let isElsewhere = false;
    for (const name of names) {
      if (name.state) continue;
      const places = placesMeant(name, states);
      const km = kmToAny(places);
      if (km <= served.reachKm) return 'served';
      // "Tyres sale" is no search in Sale, but "tyres sale vic" is.
      const isPlace = states.length > 0 || places.some(({ isWord }) => !isWord);
      if (isPlace && km > elsewhereKm) isElsewhere = true;
    }
    return isElsewhere ? 'elsewhere' : null;
  };
}
