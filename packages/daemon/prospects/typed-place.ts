import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import codes from '#shared/localities/place-codes.json' with { type: 'json' };

/** What was typed under "Suburb", such as "Joondalup, WA 6027". */
export interface TypedPlace {
  suburb: string;
  state: State | null;
  postcode: string | null;
}

type State = keyof typeof codes.states;

export function readPlace(typed: string): TypedPlace {
  const state =
    /(?<=[\s,])(ACT|NSW|NT|QLD|SA|TAS|VIC|WA)(?=[\s,]|$)/i.exec(typed)?.[1]?.toUpperCase() ?? null;
  const postcode = /\b\d{4}\b/.exec(typed)?.[0] ?? null;
  const suburb = firstSuburb(typed.split(',', 1)[0]!)
    .replace(/\s+/g, ' ')
    .replace(/ (?:(?:ACT|NSW|NT|QLD|SA|TAS|VIC|WA)|\d{4})(?= |$)/gi, '')
    .trim();
  return { suburb, state: state as State | null, postcode };
}

/** The table of suburbs counts some as one: "Tapping - Ashby - Sinagra". Nobody searches for them like that. */
export function firstSuburb(name: string): string {
  return name.split(' - ', 1)[0]!.replace(/ \(.*/, '');
}

/** Whether a text names a suburb, also as "Mt" for "Mount" or with another apostrophe. */
export function namesPlace(text: string, suburb: string): boolean {
  const comparable = (words: string) =>
    words
      .toLowerCase()
      .replaceAll(/['’]/g, '')
      .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
      .replaceAll(/\bmount\b/g, 'mt')
      .replaceAll(/\bsaint\b/g, 'st')
      .trim();
  // "Joondalup's best" names it too, and "Haymarket" doesn't name Hay.
  return new RegExp(` ${comparable(suburb)}s? `).test(` ${comparable(text)} `);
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
