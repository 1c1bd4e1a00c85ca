import { createHash } from 'node:crypto';
import { wordsOf } from './phrases.ts';

/** Raised with every change to how queries are sorted, so that those stored are sorted again. */
export const RULE_VERSION = '4';

/** What makes a search local wherever the business is. */
export const LOCAL_INTENT_TERMS: readonly string[] = [
  'near me',
  'near my location',
  'close to me',
  'around me',
  'in my area',
  'nearby',
  'nearest',
  'closest',
  'local',
];

/** What tells a site's searches apart. */
export interface SegmentRules {
  /** The business's names, one beside the other, or a regular expression that searches for it match. */
  brandPattern: string | null;
  brandFlags: string;
  /** The places where the business works. */
  serviceAreas: string[];
  /** What it does. Without any, naming a place is enough to make a search local. */
  serviceTerms: string[];
}

/** Names rules that sort queries alike: the order, case and repetition of terms make no difference. */
export function rulesetHash({ brandPattern, brandFlags, serviceAreas, serviceTerms }: SegmentRules): string {
  const brand = brandPattern === null ? null : [brandPattern, brandFlags];
  const rules = [RULE_VERSION, brand, spelledOut(areaParts(serviceAreas)), spelledOut(serviceTerms)];
  // Short, because it is stored with each query of a site.
  return createHash('sha256').update(JSON.stringify(rules)).digest('hex').slice(0, 16);
}

/** As in "Melbourne's west" */
const OF_CITY = /['’]s(?= (?:inner|outer|north|south|east|west))/gi;
/** A full stop ends a sentence behind longer words only: "St. Kilda" is one place. */
const BETWEEN_AREAS = /[,;:/&+()\n–—|]| - | and |(?<=\w{4})\. /i;

/** What an owner typed between signs, as each may name another place. */
export function areaParts(areas: readonly string[]): string[] {
  return areas.flatMap((area) => area.replace(OF_CITY, '').split(BETWEEN_AREAS));
}

function spelledOut(terms: string[]): string[] {
  return [...new Set(terms.map((term) => wordsOf(term).join(' ')))].filter((term) => term !== '').sort();
}
