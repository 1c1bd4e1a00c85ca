import { createHash } from 'node:crypto';
import regions from '#shared/localities/au-regions.json' with { type: 'json' };
import towns from '#shared/localities/au-towns.json' with { type: 'json' };
import { areaParts } from './area-parts.ts';
import { wordsOf } from './phrases.ts';
import table from './trade-searches.json' with { type: 'json' };

/**
 * Raised with every change to how queries are sorted, and with another dictionary, so that those stored are sorted again. A
 * change of the tables tells by itself.
 */
export const RULE_VERSION = '6';
const TABLES = digest([towns, regions, table.trades.map(({ words }) => words)]);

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
  /** Towns abroad are called like Australian ones, and no table has them. */
  isAbroad: boolean;
}

/** Names rules that sort queries alike: the order, case and repetition of terms make no difference. */
export function rulesetHash({ brandPattern, brandFlags, ...terms }: SegmentRules): string {
  const brand = brandPattern === null ? null : [brandPattern, brandFlags];
  const areas = spelledOut(areaParts(terms.serviceAreas));
  const rules = [RULE_VERSION, TABLES, brand, areas, spelledOut(terms.serviceTerms), terms.isAbroad];
  return digest(rules);
}

/** Short, because it is stored with each query of a site. */
function digest(rules: unknown[]): string {
  return createHash('sha256').update(JSON.stringify(rules)).digest('hex').slice(0, 16);
}

function spelledOut(terms: string[]): string[] {
  return [...new Set(terms.map((term) => wordsOf(term).join(' ')))].filter((term) => term !== '').sort();
}
