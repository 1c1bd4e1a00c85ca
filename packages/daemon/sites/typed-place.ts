import { wordsInFull } from '#gsc-segments/phrases.ts';
import { WIDE_PLACES } from '#gsc-segments/states.ts';
import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import codes from '#shared/localities/place-codes.json' with { type: 'json' };

/** What was typed under "Suburb", such as "Joondalup, WA 6027". */
export interface TypedPlace {
  suburb: string;
  state: State | null;
  postcode: string | null;
}

type State = keyof typeof codes.states;

const isPostcode = (word: string) => /^\d{4}$/.test(word);
const isState = (word: string) => Object.hasOwn(codes.states, word.toUpperCase());

export function readPlace(typed: string): TypedPlace {
  // The first word is the suburb's, whatever it looks like.
  const [, ...behind] = typed.trim().split(/[\s,]+/);
  const [first, ...others] = firstSuburb(typed.split(',', 1)[0]!).trim().split(/\s+/);
  return {
    suburb: [first, ...others.filter((word) => !isState(word) && !isPostcode(word))].join(' '),
    state: (behind.find(isState)?.toUpperCase() ?? null) as State | null,
    postcode: /\b\d{4}\b/.exec(typed)?.[0] ?? null,
  };
}

/** What follows a suburb's name. But North Melbourne and Mount Victoria are called so. */
const WIDE = `(?<!^(?:north|south|east|west|upper|lower|old|new|mount|port|lake)) (?:${WIDE_PLACES.join('|')}|australia|cbd)`;
/** Looked for only from the first of them, since there can be thousands. */
const BEHIND_SUBURB = new RegExp(`(?<!${WIDE})(?:${WIDE})+$`, 'i');

/** A suburb's name in one spelling, however it is written: "mount gravatt" for "Mt Gravatt Brisbane 4122". */
export function suburbName(typed: string): string {
  return wordsInFull(readPlace(typed).suburb).replace(BEHIND_SUBURB, '');
}

/** The table of suburbs counts some as one: "Tapping - Ashby - Sinagra". Nobody searches for them like that. */
export function firstSuburb(name: string): string {
  return name.split(' - ', 1)[0]!.replace(/ \(.*/, '');
}

/** Whether a text names a suburb, also as "Mt" for "Mount" or with another apostrophe. */
export function namesPlace(text: string, suburb: string): boolean {
  // "Joondalup's best" names it too, and "Haymarket" doesn't name Hay.
  return new RegExp(` ${wordsInFull(suburb)}s? `).test(` ${wordsInFull(text)} `);
}

/** The code by which the paid provider knows it: the postcode's, or else that of the city, the state or the country. */
export function placeCode({ suburb, state, postcode }: TypedPlace): number {
  const name = suburb.toLowerCase();
  const states = state ? [state] : (Object.keys(codes.cities) as State[]);
  const cities = states.flatMap((each) => (codes.cities[each] as Record<string, number>)[name] ?? []);
  const listed = AU_LOCALITIES.find(
    (place) => place.state === state && firstSuburb(place.name).toLowerCase() === name,
  );
  return (
    codeOf(postcode) ??
    // Without its state, a name that several have means none of them.
    (cities.length === 1 ? cities[0] : undefined) ??
    codeOf(listed?.postcode) ??
    (state ? codes.states[state] : codes.country)
  );
}

function codeOf(postcode: string | null | undefined): number | undefined {
  return (codes.postcodes as Record<string, number>)[postcode ?? ''];
}
