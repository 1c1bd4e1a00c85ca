import { AU_LOCALITIES } from './au-localities.ts';
import regions from './au-regions.json' with { type: 'json' };
import towns from './au-towns.json' with { type: 'json' };
import { inFull } from './in-full.ts';
import codes from './place-codes.json' with { type: 'json' };

/** What the statistics add to a name. */
const ADDED =
  / (?:Airport|CBD|Central Business District|City(?: Centre)?|Commercial|Industrial|Racecourse)$/i;
const PART = /^(?:North|South|East|West|Central|Residential)$/;

/** Suburbs in and around the larger cities, as they are written. */
export const SUBURBS: ReadonlySet<string> = new Set(
  AU_LOCALITIES.flatMap(({ name }) => name.split(' - '))
    .map((name) => withoutAdded(name.replace(/ \(.*\)$/, '')))
    .filter((name) => !PART.test(name)),
);

/** Towns and suburbs of the whole country, as they are compared. */
export const PLACE_NAMES: ReadonlySet<string> = new Set(
  [
    ...SUBURBS,
    ...Object.values(codes.cities).flatMap(Object.keys),
    // Everyday words are left out: "Driver" is a suburb of Palmerston.
    ...[...regions, ...towns].flatMap(([name, , , , , isWord]) => (isWord ? [] : withoutAdded(String(name)))),
  ]
    .flatMap((name) => name.split(' - '))
    .map(comparedPlace),
);

/** What a place is called: "Logan" for "Logan City". */
export function withoutAdded(name: string): string {
  return name.replace(ADDED, '');
}

/** A place as it is compared. */
export function comparedPlace(name: string): string {
  const words = name.toLowerCase().match(/[a-z]+/g) ?? [];
  return words.map(inFull).join(' ');
}

/** Whether there is a town or suburb of that name. No list has all. */
export function isPlace(name: string): boolean {
  return PLACE_NAMES.has(comparedPlace(name));
}
