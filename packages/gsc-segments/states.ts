import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import { wordsInFull } from './phrases.ts';

const NAMES_OF_STATES = {
  NSW: ['nsw', 'new south wales'],
  VIC: ['vic', 'victoria'],
  QLD: ['qld', 'queensland'],
  SA: ['sa', 'south australia'],
  WA: ['wa', 'western australia'],
  TAS: ['tas', 'tassie', 'tasmania'],
  NT: ['nt', 'northern territory'],
};

/** The states by their names. Canberra's is among the regions, since "act" is an everyday word too. */
export const STATES: ReadonlyMap<string, string> = new Map(
  Object.entries(NAMES_OF_STATES).flatMap(([state, names]) => names.map((name) => [name, state])),
);

/** What states, regions and cities are called, without the words that can also mean something else, as "Goldfields". */
export const WIDE_PLACES: readonly string[] = [
  ...STATES.keys(),
  ...regions
    .filter(([name, , , , , isWord]) => !isWord || String(name).includes(' '))
    .map(([name]) => wordsInFull(String(name))),
];
