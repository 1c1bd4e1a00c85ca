/*
 * Sorts single queries by small sets of rules and compares the whole result, flags included. Most
 * sets are PLUMBER with one or two rules changed, so that a row shows what that rule does. The
 * last two tests cover patterns that run too long or can't be read, where the queries must still
 * get a segment.
 */
import { expect, test } from 'vitest';
import { queryClassifier } from './query-classifier.ts';
import type { SegmentRules } from './segment-rules.ts';

/**
 * No blank stands beside the bar, so the brand pattern is a regular expression and its flags
 * count.
 */
const PLUMBER: SegmentRules = {
  brandPattern: 'acme|a c m e',
  brandFlags: 'gi',
  serviceAreas: ['Fremantle', 'St. Kilda'],
  serviceTerms: ['plumber', 'blocked drain'],
  isAbroad: false,
};
/**
 * Five names: the slash in "P/L" stands between single letters and parts nothing, while the one
 * with blanks does. "A1 P/L" then loses its legal form, so "a1 phone number" is brand and "l
 * plates" is not.
 */
const LISTED = { ...PLUMBER, brandPattern: 'Murphy & Sons; Murphys plumbing\nA1 P/L / MK or Murfys' };
const IN_CODE = { ...PLUMBER, brandPattern: '/acme plumb(er|ing)/i' };
const ONE_WORD = { ...PLUMBER, brandPattern: 'Campbell' };
/**
 * With three letters it is too short to go on, so "acetaps" isn't its search.
 */
const SHORT = { ...PLUMBER, brandPattern: 'Ace' };
/**
 * A name of several words can't go on freely either, so "fremantle plumbers" stays a search for
 * the trade.
 */
const TWO_WORDS = { ...PLUMBER, brandPattern: 'Fremantle Plumb' };
/**
 * Without service terms, a served place is enough: "fremantle markets" becomes core_local.
 */
const BY_PLACE = { ...PLUMBER, serviceTerms: [] };
const ROOFER = {
  ...PLUMBER,
  serviceAreas: ['Sydney'],
  serviceTerms: ['roof repairs', 'pumps and filters'],
};
/**
 * A null pattern leaves no name to look for, so even "acme" isn't brand, and nothing is flagged.
 */
const UNKNOWN = { ...PLUMBER, brandPattern: null, serviceAreas: [], serviceTerms: [] };

// The order of the checks shows in rows that fit several segments. "how much does a plumber
// charge" has six words and an opening, so it is conversational; with "in sydney" the area is
// settled first and it is out of area.
test.for<[string, string, SegmentRules]>([
  ['Acme plumbing fremantle', 'brand', PLUMBER],
  ['murphys plumbing fremantle', 'brand', LISTED],
  ['Murphy and sons', 'brand', LISTED],
  ['a1 phone number', 'brand', LISTED],
  ['mkpainting', 'brand', LISTED],
  ['murfys', 'brand', LISTED],
  // Of one word, most type only how it begins.
  ['campbellfern taps', 'brand', ONE_WORD],
  ['plumber campbelltown', 'ambiguous_out_of_area', ONE_WORD],
  ['sparky near me', 'core_local', { ...PLUMBER, brandPattern: 'Spark' }],
  ['mccampbell', 'general_service_guide', ONE_WORD],
  ['acetaps', 'general_service_guide', SHORT],
  ['replace a tap', 'general_service_guide', SHORT],
  ['fremantle plumbers', 'core_local', TWO_WORDS],
  ['acme plumber', 'brand', IN_CODE],
  ['i plumb', 'general_service_guide', IN_CODE],
  ['l plates', 'general_service_guide', LISTED],
  ['plumber near me', 'core_local', PLUMBER],
  ['nearest toilet', 'core_local', PLUMBER],
  ['fremantle plumbers', 'core_local', PLUMBER],
  ["blocked drains st kilda's", 'general_service_guide', PLUMBER],
  ['blocked drains st kilda', 'core_local', PLUMBER],
  ['fremantle markets', 'general_service_guide', PLUMBER],
  ['fremantle markets', 'core_local', BY_PLACE],
  ['fremantlewood', 'general_service_guide', BY_PLACE],
  ['plumber gold coast', 'ambiguous_out_of_area', PLUMBER],
  ['plumber gold coast', 'general_service_guide', UNKNOWN],
  ['plumber hillcrest', 'general_service_guide', { ...UNKNOWN, serviceAreas: ['Hamilton'], isAbroad: true }],
  ['plumber fremantle wa', 'core_local', PLUMBER],
  ['acme', 'general_service_guide', UNKNOWN],
  ['blocked drain cost', 'general_service_guide', PLUMBER],
  ['how much does a plumber charge', 'conversational_prompt', PLUMBER],
  ['how much does a plumber charge in sydney', 'ambiguous_out_of_area', PLUMBER],
  // A trade is named in many forms, and by no word that others use too.
  ['gas fitting st kilda', 'core_local', PLUMBER],
  ['roofers sydney', 'core_local', ROOFER],
  ['concreter sydney', 'core_local', { ...ROOFER, serviceTerms: ['Driveways'] }],
  ['phone repairs sydney', 'general_service_guide', ROOFER],
  ['bed and breakfast sydney', 'general_service_guide', ROOFER],
  ['mechanic sydney', 'core_local', { ...ROOFER, serviceTerms: ['Car repairs'] }],
  ['gym sydney', 'core_local', { ...ROOFER, serviceTerms: ['Gyms'] }],
  ['family restaurant sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['Family law'] }],
  ['hot chocolate sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['Hot water'] }],
  ['carpenter sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['Carpet cleaning'] }],
  ['locksmith sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['Car repairs'] }],
  ['removalists sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['Furniture'] }],
  ['roof repairs sydney', 'general_service_guide', { ...ROOFER, serviceTerms: ['TV repairs'] }],
  ['rubbish collection sydney', 'core_local', { ...ROOFER, serviceTerms: ['Rubbish removal'] }],
  ['taps sale', 'general_service_guide', PLUMBER],
])('"%s" is %s', ([query, segment, rules]) => {
  // The same query twice: a pattern must not go on from where it last matched.
  const [first, second] = queryClassifier(rules)([query, query]);
  // No flags are expected, since each pattern in the table can be read and answers in time.
  expect(first).toEqual({ isBrand: segment === 'brand', primarySegment: segment, reviewFlags: [] });
  expect(second).toEqual(first);
});

test('a pattern that never ends on some queries holds up only those', () => {
  // One repetition inside another: on a text that doesn't end in "acme", the ways of dividing its
  // letters grow with each one.
  const classify = queryClassifier({ ...PLUMBER, brandPattern: String.raw`^(\w+\s?)*acme$` });
  const endless = 'what does it cost to have a blocked drain cleared on a sunday';
  // The last query proves that the matcher still works after it gave up on the one before.
  const [quick, slow, after] = classify(['acme', endless, 'the acme']);
  expect([quick?.isBrand, after?.isBrand]).toEqual([true, true]);
  // Unknown counts as not brand, so the segment comes from the words: there are thirteen, and
  // eight are enough for a conversational prompt.
  expect(slow).toEqual({
    isBrand: false,
    primarySegment: 'conversational_prompt',
    reviewFlags: ['brand_unknown'],
  });
  // Were each of them given its time, this would take more than an hour.
  expect(classify(Array(100_000).fill(endless)).at(-1)).toEqual(slow);
});

test('a stored pattern that cannot be read leaves the queries sorted', () => {
  // The open bracket marks it as a regular expression, and compiling it throws. checkBrandTerms
  // would refuse it, but the classifier doesn't call that.
  const classify = queryClassifier({ ...PLUMBER, brandPattern: '(' });
  expect(classify(['plumber near me'])).toEqual([
    { isBrand: false, primarySegment: 'core_local', reviewFlags: ['brand_unknown'] },
  ]);
});
