import { AU_LOCALITIES } from '#shared/localities/au-localities.ts';
import codes from '#shared/localities/place-codes.json' with { type: 'json' };
import { wordsInFull } from './phrases.ts';
import { PLACES } from './places.ts';

/** What the statistics add to a suburb's name. */
const ADDED = / (?:Airport|CBD|City(?: Centre)?|Commercial|Industrial|Racecourse)$| \(.*\)$/;
/** Some are parted into such. */
const PART = /^(?:North|South|East|West|Central|Residential)$/;

/** Suburbs in and around the larger cities. */
export const SUBURBS: ReadonlySet<string> = new Set(
  AU_LOCALITIES.flatMap(({ name }) => name.split(' - '))
    .map((name) => name.replace(ADDED, ''))
    .filter((name) => !PART.test(name))
    .map(wordsInFull),
);

/** Names of places that can also mean something else, as "Driver" in Palmerston. */
export const EVERYDAY_WORDS: ReadonlySet<string> = new Set(
  [...PLACES].flatMap(([name, places]) => (places.some(({ isWord }) => isWord) ? name : [])),
);

/** Towns, suburbs and regions of the whole country. */
export const PLACE_NAMES: ReadonlySet<string> = new Set([
  ...SUBURBS,
  ...Object.values(codes.cities)
    .flatMap(Object.keys)
    .flatMap((name) => name.split(' - ').map(wordsInFull)),
  ...new Set(PLACES.keys()).difference(EVERYDAY_WORDS),
]);

/** Whether there is a place of that name. No list has all. */
export function isPlace(name: string): boolean {
  return PLACE_NAMES.has(wordsInFull(name));
}
