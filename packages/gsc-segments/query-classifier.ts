/*
 * Sorts the search queries of a site into one segment each. The rules are turned into a brand test
 * and a segmenter once, and then each batch goes through the brand test as a whole before its
 * queries are taken one by one. A brand query is settled there; the others are judged by their
 * words. A brand answer of null counts as not brand, but leaves a flag.
 */
import type { z } from 'zod';
import type { gscPrimarySegmentSchema } from '#shared/daemon-registry/primitives.ts';
import { areaFinder } from './area-finder.ts';
import { BrandMatcher } from './brand-matcher.ts';
import { listedNames } from './brand-terms.ts';
import { nameFinder } from './business-names.ts';
import { longerNames } from './longer-names.ts';
import { phraseFinder, wordsOf } from './phrases.ts';
import { LOCAL_INTENT_TERMS, type SegmentRules } from './segment-rules.ts';
import { tradeFinder } from './trade-searches.ts';

export type QuerySegment = z.infer<typeof gscPrimarySegmentSchema>;

export interface QueryClass {
  /**
   * True exactly where primarySegment is "brand"; false also where the brand is unknown, which
   * only reviewFlags tells.
   */
  isBrand: boolean;
  primarySegment: QuerySegment;
  reviewFlags: string[];
}

/** The brand pattern could not be tried on this query, or took too long on it. */
const BRAND_UNKNOWN = 'brand_unknown';

/** How people begin when they ask an assistant, rather than type keywords. */
const OPENINGS = new Set(
  `how what whats why when where who which can could do does did is are should would will
   i im my we find give help show suggest recommend tell explain compare`.split(/\s+/),
);

/** Sorts many queries of one site by its rules. */
export function queryClassifier(rules: SegmentRules): (queries: string[]) => QueryClass[] {
  // Built outside the returned function, since building can read a whole dictionary.
  const isForBrand = brandTest(rules);
  const segmentOf = segmenter(rules);
  return (queries) => {
    // The answers are matched to the queries by index, so they must keep their order.
    const forBrand = isForBrand(queries);
    return queries.map((query, index) => {
      const isBrand = forBrand[index] === true;
      return {
        isBrand,
        primarySegment: isBrand ? 'brand' : segmentOf(wordsOf(query)),
        reviewFlags: forBrand[index] === null ? [BRAND_UNKNOWN] : [],
      };
    });
  };
}

/** A stored pattern that cannot be read leaves every query's brand unknown, rather than all of them unsorted. */
export function brandTest({
  brandPattern,
  brandFlags,
}: Pick<SegmentRules, 'brandPattern' | 'brandFlags'>): (queries: string[]) => (boolean | null)[] {
  const terms = brandPattern ?? '';
  const names = listedNames(terms);
  if (names) {
    const isNamed = nameFinder(names, longerNames);
    return (queries) => queries.map(isNamed);
  }
  try {
    const brand = new BrandMatcher(terms, brandFlags);
    return (queries) => brand.match(queries);
  } catch (error) {
    if (error instanceof SyntaxError) return (queries) => queries.map(() => null);
    // Only a SyntaxError speaks of the pattern; anything else must not pass as an unknown brand.
    throw error;
  }
}

function segmenter({
  serviceAreas,
  serviceTerms,
  isAbroad,
}: SegmentRules): (words: string[]) => QuerySegment {
  const findLocalIntent = phraseFinder(LOCAL_INTENT_TERMS);
  const areaOf = areaFinder(serviceAreas);
  const namesTrade = tradeFinder(serviceTerms);
  const namesService = (words: string[]) => serviceTerms.length === 0 || namesTrade(words);

  // The first check that fits decides, so their order is part of the rules.
  return (words) => {
    if (findLocalIntent(words).length > 0) return 'core_local';
    const area = areaOf(words);
    // A served place without the service falls through: for a plumber, "fremantle markets" ends as
    // general_service_guide.
    if (area === 'served' && namesService(words)) return 'core_local';
    // The place tables are Australian, so abroad a name found in them says nothing about the area.
    if (area === 'elsewhere' && !isAbroad) return 'ambiguous_out_of_area';
    return isConversational(words) ? 'conversational_prompt' : 'general_service_guide';
  };
}

function isConversational(words: string[]): boolean {
  // Five to seven words need an opening such as "how"; from eight on, length alone is enough.
  return words.length >= 8 || (words.length >= 5 && OPENINGS.has(words[0]!));
}
