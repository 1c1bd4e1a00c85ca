import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import { wordsInFull } from './phrases.ts';

/** What each state is called. Canberra's is among the regions, since "act" is an everyday word too. */
export const STATES: Readonly<Record<string, readonly string[]>> = {
  NSW: ['nsw', 'new south wales'],
  VIC: ['vic', 'victoria'],
  QLD: ['qld', 'queensland'],
  SA: ['sa', 'south australia'],
  WA: ['wa', 'western australia'],
  TAS: ['tas', 'tassie', 'tasmania'],
  NT: ['nt', 'northern territory'],
};

/** What states, regions and cities are called, without the words that can also mean something else, as "Goldfields". */
export const WIDE_PLACES: readonly string[] = [
  ...Object.values(STATES).flat(),
  ...regions
    .filter(([name, , , , , isWord]) => !isWord || String(name).includes(' '))
    .map(([name]) => wordsInFull(String(name))),
];
