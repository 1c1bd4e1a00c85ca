import { validateAbn } from '../../../facts/validate-abn.ts';
import type { FactText } from './fact-texts.ts';
import { findSaid, type Said } from './said.ts';
import { NUMBERS, wordSet } from './words.ts';

/** Business facts of one kind, which a page may only state as they are. */
export interface NumberKind {
  category: 'abn' | 'phone' | 'licence' | 'warranty';
  find(text: string): Said[];
  /** The values that a fact of this kind states; none when it is of another. */
  stated(fact: FactText): Said[];
  /** Words that tell nothing apart among claims of this kind. */
  common: ReadonlySet<string>;
}

/**
 * Keys that name nothing themselves, so that what stands beside them does: { "name": "Gas licence", "number": "77001" }. Beside
 * "Licensed plumber", a phone number or a count of years is no licence.
 */
const KEY_OF_NUMBER = /(?<!\b(?:phone|mobile|tel|fax|abn|acn) )\b(?:numbers?|no|id|ref|reference|value)$/;
const KEY_OF_TERM =
  /\b(?:terms?|length|period|duration|years?|months?|cover|details?|description|text|value)$/;

const COUNT = `\\d{1,3}|${NUMBERS.slice(1).join('|')}`;
const DURATION = `\\b(?:lifetime|for life|(${COUNT})\\)?[\\s-]{0,3}(years?|yrs?|months?|mths?|days?))(?!\\w)`;
const WARRANTY_WORD = '(?:warrant|guarantee)[a-z]{0,9}';
const WARRANTY = new RegExp(
  [
    // "7-year parts and labour warranty" and "3 years / 60,000 km warranty", also with the name in the next line.
    `${DURATION}(?:(?<=yrs?|mths?)\\.|(?<=-(?:year|month)),)?[^\\w.,;]{1,5}(?:(?:[a-z'’]{1,20}|[\\d,]{5,8})[ &/-]{1,3}){0,3}?${WARRANTY_WORD}`,
    // "Warranty on new roofs: 10 years"
    `${WARRANTY_WORD}(?:[^\\w.,;]{1,4}[a-z'’]{1,20}){0,3}?[^\\w.,;]{1,5}${DURATION}`,
    // A further one, as in "25-year warranty on panels and 10 years on inverters".
    `(?<=${WARRANTY_WORD}[^.;|\\n]{0,60}(?:[,&]|and|plus)\\s)${DURATION}(?=\\s(?:on|for)\\s)`,
  ].join('|'),
  'gi',
);

/** In small letters these are words of programs: "arc: 360". */
const CODES =
  '(?-i:MVRL|MRB|BLD|LMCT|QBCC|VBA|BPC|EC|REC|PGE|CLN|ARC(?:tick)?|Arctick|AFSL|ACL|RLA|TAN|MARN)';
/** What stands before a number that makes it a licence's, for trades and offices. */
const LICENCE_WORD = `(?:licen[cs]e\\w{0,12}|\\b(?:lic|(?:tax|BAS)[ _]?agent|${CODES})\\b|registration|accreditation)`;
/** What can stand between a name and its value, also in data. */
const IS = `[\\s.:#("'|*_=>-]{0,6}`;
const LETTERS = '(?-i:[A-Z][A-Z-]{0,5})';
/** "25998 113" is one number. What comes next would be the rest of a phone number, an ABN or a date. */
const LICENCE_NUMBER = `(?:${LETTERS} ?)?(?!(?<!(?-i:[A-Z]))0\\d{9}|20\\d\\d\\b)(?:\\d{1,5}(?: \\d{3}){1,2}|\\d{3,10})(?-i:[A-Z]{0,2})\\b(?![ -]\\d{3}|-\\d\\d-)`;
/** Shorter ones could be a postcode or a count. */
const LONG_NUMBER = `(?=${LETTERS}|\\d{5})${LICENCE_NUMBER}`;
const NO_TRADE = '(?:about|by|for|from|in|of|over|since|than|to|until|up|with)\\b';
const LICENCE = new RegExp(
  [
    // "Lic. No. 48213", "Plumbing licence number is 48213", and in data gas_licenceNo = '48213'.
    `${LICENCE_WORD}${IS}(?:(?:numbers?|nos?|value|is|are|${CODES})\\b${IS}){0,2}(?<number>${LICENCE_NUMBER})`,
    // "Licensed plumber 48213", "Our licence for building is 48213".
    `\\blicen[cs]e(?:d| for| in| as) (?:(?!${NO_TRADE})[a-z]{1,16}[ ,:&(.-]{1,3}){1,5}(?<number>${LONG_NUMBER})`,
    // A further one, as in "Licences 48213 (plumbing) and 77001".
    `(?<=\\blic[^.\\n]{0,60}\\d[^.\\n\\d]{0,20}(?:[,&/]|and) )(?<number>${LONG_NUMBER})`,
  ].join('|'),
  'gi',
);

const WITH_AREA = String.raw`(?:(?:\+?61[ -]?(?:\(0\))?|\(?0)[23478]\)?(?:[ -]?\d){8}|1[38]00(?:[ -]?\d){6}|13(?:[ -]?\d){4})`;
const WITHOUT_AREA = String.raw`(?!20[0-3]\d)[2-9]\d{3}[ -]?\d{4}`;
const PHONE_ENDS = String.raw`(?!\d|[.-]\d)`;
/** Most local sites write "Call 9335 1234" or "Phone Dave on 9335 1234". */
const CALLED = String.raw`(?<=(?:phone|\b(?:call|ring|ph|tel)\b)\D{1,30})`;
const PHONE = new RegExp(`(?<![\\d.+])(?:${WITH_AREA}|${CALLED}${WITHOUT_AREA})${PHONE_ENDS}`, 'gi');
/** Under other keys, eight digits may be those of a policy. */
const KEY_OF_PHONE = /\b(?:phones?|ph|tel(?:ephone)?|call|ring|landline|contact)\b/;
const ANY_PHONE = new RegExp(`(?<![\\d.+])(?:${WITH_AREA}|${WITHOUT_AREA})${PHONE_ENDS}`, 'g');
/** Behind a plus, eleven digits are those of a phone. */
const ABN = /(?<![\d.+])\d{2}[ -]?\d{3}[ -]?\d{3}[ -]?\d{3}(?!\.?\d)/g;

/** Numbers and terms, of which a business has few. */
export const NUMBER_KINDS: readonly NumberKind[] = [
  {
    category: 'abn',
    find: (text) =>
      findSaid(text, ABN, ([number], before) => {
        const digits = digitsOf(number);
        // Many things have eleven digits. A number with this name is a claim also when it is a wrong one.
        return validateAbn(digits).valid || /\bA\.?B\.?N\b/i.test(before.slice(-20)) ? digits : null;
      }),
    stated: ({ text }) => findSaid(text, ABN, ([number]) => digitsOf(number)),
    common: wordSet(
      'abn business reg registration registered number company pty ltd limited trading tax gst',
    ),
  },
  {
    category: 'phone',
    find: (text) => phonesIn(text, PHONE),
    stated: ({ key, text }) => phonesIn(text, KEY_OF_PHONE.test(key) ? ANY_PHONE : PHONE),
    common:
      wordSet(`phone telephone tel ph call ring number primary main business office contact landline line talk speak
  chat book enquire enquiry quote free obligation help question hour day week urgent ready display raw formatted
  abn licence lic`),
  },
  {
    category: 'licence',
    find: (text) => findSaid(text, LICENCE, ({ groups }) => lettersOf(groups!.number!)),
    stated: (fact) =>
      speaksOf(LICENCE_WORD, KEY_OF_NUMBER, fact)
        ? findSaid(fact.text, new RegExp(`\\b${LICENCE_NUMBER}`, 'gi'), ([number]) => lettersOf(number))
        : [],
    common: wordSet(
      'licence license lic number no trade contractor registration registered accreditation insured fully abn phone call',
    ),
  },
  {
    category: 'warranty',
    find: (text) => findSaid(text, WARRANTY, ([written]) => termOf(written)),
    stated(fact) {
      if (!speaksOf(WARRANTY_WORD, KEY_OF_TERM, fact)) return [];
      // { "warranty_years": 7 }
      const [unit = ''] = /\b(?:year|month|day)s?\b/.exec(fact.key) ?? [];
      return findSaid(`${fact.text} ${unit}`, new RegExp(DURATION, 'gi'), ([written]) => termOf(written));
    },
    common: wordSet(
      'warranty warranted guarantee year month day lifetime term cover covered coverage back written km',
    ),
  },
];

function speaksOf(word: string, keyOfValue: RegExp, { key, label, text }: FactText): boolean {
  return new RegExp(word, 'i').test(`${key} ${keyOfValue.test(key) ? label : ''} ${text}`);
}

function digitsOf(text: string): string {
  return text.replaceAll(/\D/g, '');
}

/** The digits of an ABN can look like one: "39 139 093 146". */
function phonesIn(text: string, pattern: RegExp): Said[] {
  const withoutAbns = text.replaceAll(ABN, (number) =>
    validateAbn(digitsOf(number)).valid ? ' '.repeat(number.length) : number,
  );
  return findSaid(withoutAbns, pattern, ([number]) => phoneOf(number));
}

function phoneOf(text: string): string {
  return digitsOf(text).replace(/^610?/, '0');
}

function lettersOf(text: string): string {
  return text.toUpperCase().replaceAll(/[^A-Z\d]/g, '');
}

/** In months, since a year's warranty is one of twelve months. */
function termOf(written: string): string {
  const [, count, unit] = new RegExp(DURATION, 'i').exec(written)!;
  if (!count || !unit) return 'lifetime';
  const amount = Number(count) || NUMBERS.indexOf(count.toLowerCase());
  if (/^d/i.test(unit)) return `${amount} days`;
  return `${/^y/i.test(unit) ? amount * 12 : amount} months`;
}
