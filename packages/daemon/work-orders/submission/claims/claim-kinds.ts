import { validateAbn } from '../../../facts/validate-abn.ts';
import type { FactText } from './fact-texts.ts';
import type { Said } from './phrases.ts';
import { NUMBERS, wordSet } from './words.ts';

/** Business facts of one kind, which a page may only state as they are. */
export interface ClaimKind {
  category: 'abn' | 'phone' | 'licence' | 'warranty';
  /** Names for a fact of this kind that say nothing of what it is about, so that its own words do. */
  factKeys: readonly string[];
  find(text: string): Said[];
  /** The values that a fact of this kind states; none when it is of another. */
  stated(fact: FactText): Said[];
  /** Words that tell nothing apart among claims of this kind. */
  common: ReadonlySet<string>;
}

/** Also inside the names of data, such as gas_licence and licenceNumber. */
const WORD_EDGE = '(?:\\b|(?<=_)|(?=_)|(?-i:(?<=[a-z])(?=[A-Z])))';
/** What can stand between a name and its value, in data also a sign such as that in licence = "48213". */
const BEFORE_VALUE = `[\\s.:#("'|*_-]{0,5}`;
const IS_SET_TO = `(?:["']?\\s?=>?)?${BEFORE_VALUE}`;

const UNITS = '(years?|yrs?|months?|mths?|days?)';
/** A number without a unit is of something else, also right before the warranty's own. */
const DURATION = `(?:(lifetime|for life)|(?:(?:${NUMBERS.slice(1).join('|')})\\s\\()?(\\d{1,3}|${NUMBERS.slice(1).join('|')})\\)?[\\s-]{0,3}${UNITS})\\b`;
const ANY_DURATION = new RegExp(`\\b${DURATION}`, 'gi');
/** "Workmanship warranty 7 years" says all, whatever comes next. */
const NOT_BEHIND = '(?<!\\b(?:warrant|guarantee)[a-z]{0,9}[ :]{1,3})';
const WARRANTY_OF = new RegExp(
  `\\b${NOT_BEHIND}${DURATION}(?:['’]|(?<=yrs?|mths?)\\.)?(?: ?(?:/|or) ?[\\d,]{4,8} ?kms?)?(?:[ &,/-]{1,3}[a-z'’]{1,20}){0,3}?[ -]{1,3}(?:warrant|guarantee)[a-z]{0,9}`,
  'gi',
);
const WARRANTY_FOR = new RegExp(
  `${WORD_EDGE}(?:warrant|guarantee)[a-z]{0,9}(?:[\\s:-]{1,3}[a-z]{1,20}){0,3}?["']?[\\s:=>(|*-]{1,4}["']?${DURATION}`,
  'gi',
);
/** Its name stands in the next line. */
const WARRANTY_OVER = new RegExp(
  `\\b${DURATION}\\n(?:[a-z'’]{1,20} ){0,3}(?:warrant|guarantee)[a-z]{0,9}`,
  'gi',
);
/** A further one behind it, as in "25-year warranty on panels and 10 years on inverters". */
const WARRANTY_NEXT = new RegExp(`(?<=(?:[,&]|\\band|\\bplus)\\s)${DURATION}(?=\\s(?:on|for)\\s)`, 'gi');

/** What stands before a number that makes it a licence's, for trades and offices. */
const REGISTERS = 'licen[cs]e[ds]?|licensee|lic|registration|accreditation|(?:tax|BAS)[ _]?agent';
/** In small letters these are words of programs: "arc: 360". */
const CODES = 'MVRL|MRB|BLD|LMCT|QBCC|VBA|BPC|EC|REC|PGE|CLN|ARC(?:tick)?|Arctick|AFSL|ACL|RLA|TAN|MARN';
/** "25998 113" is one number, but not "48213 180 jobs". */
const IN_GROUPS = '\\d{1,5}(?: \\d{3}){1,2}(?! (?!and\\b)[a-z])';
const LICENCE_NUMBER = `(?:(?-i:[A-Z]{1,5}(?:-[A-Z])?)[ -]?)?(?:${IN_GROUPS}|\\d{3,10})(?-i:[A-Z]{0,2})`;
/** What comes next would be the rest of a phone number, an ABN or a date. */
const NUMBER_ENDS = '\\b(?![ -]?\\d{3}|-\\d\\d-)';
/** "Lic. No. 48213", "Plumbing licence number is 48213", and in data "licence": "48213" or gas_licenceNo = '48213'. */
const LICENCE = new RegExp(
  `(?:${WORD_EDGE}(?:${REGISTERS})${WORD_EDGE}${IS_SET_TO}|\\b(?-i:${CODES})\\b${BEFORE_VALUE})(?:(?:numbers?|nos?|nr|is|are)\\b${IS_SET_TO}){0,2}(${LICENCE_NUMBER})${NUMBER_ENDS}`,
  'gi',
);
/**
 * "Licensed plumber 48213", "Our licence for building is 48213". Shorter numbers could be a postcode, and ten digits a
 * phone's.
 */
const LICENSED_TRADE = new RegExp(
  `\\b(?:licen[cs]ed|licen[cs]e (?:for|in|as)) (?:(?!(?:about|by|for|from|in|of|over|since|than|to|until|up|with)\\b)[a-z]{1,16}[ ,:&(-]{1,3}){1,5}(?:nos?\\. ?)?((?-i:[A-Z]{1,5})[ -]?\\d{3,10}|(?!0\\d{9})\\d{5,10}(?-i:[A-Z]?))${NUMBER_ENDS}`,
  'gi',
);
/** A further number behind one, as in "Licences 48213 and 77001". */
const NEXT_LICENCE = new RegExp(
  `^(?:\\s?\\([^()\\n]{1,40}\\))?\\s?(?:,|&|/|and)\\s?([A-Z]{1,5}[ -]?\\d{3,10}[A-Z]?|[1-9]\\d{4,8}[A-Z]?)${NUMBER_ENDS}`,
);
/** Beside "Plumbing licence" or "Licensed plumber", a phone number, a date or a count of jobs is no licence. */
const KEY_OF_NUMBER =
  /(?<!\b(?:phone|mobile|tel|fax|abn|acn|street|unit) )\b(?:numbers?|no|nr|id|ref|reference|value)$/;
/** Beside "Workmanship guaranteed", "response": "1 day" is no warranty. */
const KEY_OF_TERM =
  /\b(?:terms?|length|period|duration|years?|months?|cover|details?|description|text|value)$/;
const IS_LICENCE = new RegExp(`\\b(?:licen[cs]\\w*|${REGISTERS}|${CODES})\\b`, 'i');

const WITH_AREA = String.raw`(?:(?:\+?61[ -]?(?:\(0\))?|\(?0)[23478]\)?(?:[ -]?\d){8}|1[38]00(?:[ -]?\d){6}|13(?:[ -]?\d){4})`;
/** Most local sites write "Call 9335 1234" or "Phone Dave on 9335 1234". */
const WITHOUT_AREA = String.raw`(?!20[0-3]\d)[2-9]\d{3}[ -]?\d{4}`;
const PHONE_WORD = '(?:call|ring|phone|ph|tel|telephone)';
const PHONE_ENDS = String.raw`(?!\d|[.-]\d)`;
const PHONE = new RegExp(
  String.raw`(?<![\d.+])(?:${WITH_AREA}|(?<=${WORD_EDGE}${PHONE_WORD}${WORD_EDGE}(?:[^a-z\d]{0,3}[a-z]{1,12}){0,3}[^a-z\d]{1,6})${WITHOUT_AREA})${PHONE_ENDS}`,
  'gi',
);
const ANY_PHONE = new RegExp(String.raw`(?<![\d.+])(?:${WITH_AREA}|${WITHOUT_AREA})${PHONE_ENDS}`, 'g');
const ABN = /(?<![\d.])\d{2}[ -]?\d{3}[ -]?\d{3}[ -]?\d{3}(?!\.?\d)/g;

/** Numbers and terms, of which a business has few. */
export const NUMBER_KINDS: readonly ClaimKind[] = [
  {
    category: 'abn',
    factKeys: ['abn'],
    find: (text) =>
      said(text, ABN, ([number], before) => {
        const digits = digitsOf(number);
        // Many things have eleven digits. A number with this name is a claim also when it is a wrong one.
        return validateAbn(digits).valid || /\bA\.?B\.?N\b/i.test(before.slice(-20)) ? digits : null;
      }),
    stated: ({ text }) => said(text, ABN, ([number]) => digitsOf(number)),
    common: wordSet(
      'abn business reg registration registered number company pty ltd limited trading as tax id vat gst',
    ),
  },
  {
    category: 'phone',
    factKeys: ['phone'],
    find: (text) => said(text, PHONE, ([number]) => phoneOf(number)),
    stated: ({ key, text }) =>
      said(text, new RegExp(`\\b${PHONE_WORD}s?\\b`).test(key) ? ANY_PHONE : PHONE, ([number]) =>
        phoneOf(number),
      ),
    common:
      wordSet(`phone telephone tel ph call ring number primary main business office contact landline line talk speak
  chat book enquire enquiry quote free obligation help question hour day week urgent ready`),
  },
  {
    category: 'licence',
    factKeys: ['licence'],
    find: (text) =>
      [LICENCE, LICENSED_TRADE]
        .flatMap((pattern) => said(text, pattern, ([, number]) => lettersOf(number!)))
        .flatMap((first) => [first, ...furtherLicences(text, first.end)])
        .sort(byPlace),
    stated({ key, label, text }) {
      if (!IS_LICENCE.test(`${key} ${KEY_OF_NUMBER.test(key) ? label : ''} ${text}`)) return [];
      return said(text, new RegExp(`^${LICENCE_NUMBER}$|\\b${LICENCE_NUMBER}\\b`, 'gi'), ([number]) =>
        lettersOf(number),
      );
    },
    common:
      wordSet(`licence license lic number no nr trade contractor business registration registered accreditation
  insured hold under fully issued state`),
  },
  {
    category: 'warranty',
    factKeys: ['warranty'],
    find(text) {
      let rest = text;
      const named = [WARRANTY_OF, WARRANTY_FOR, WARRANTY_OVER].flatMap((pattern) => {
        const found = durations(rest, pattern);
        // "2 year warranty on parts and 7 year warranty on labour" has two.
        rest = rest.replaceAll(pattern, (written) => ' '.repeat(written.length));
        return found;
      });
      const further = durations(rest, WARRANTY_NEXT).filter(({ start }) =>
        /\b(?:warrant|guarantee)[^.;|\n]*$/i.test(text.slice(Math.max(start - 80, 0), start)),
      );
      return [...named, ...further].sort(byPlace);
    },
    stated({ key, label, text }) {
      if (!/\b(?:warrant|guarantee)/i.test(`${key} ${KEY_OF_TERM.test(key) ? label : ''} ${text}`)) return [];
      const unit = /\b(?:year|month|day)s?\b/.exec(key)?.[0];
      return durations(/^\d{1,3}$/.test(text) && unit ? `${text} ${unit}` : text, ANY_DURATION);
    },
    common:
      wordSet(`warranty warranted guarantee year month mth day lifetime term written cover covered coverage back
  mind peace long period minimum least`),
  },
];

export function said(
  text: string,
  pattern: RegExp,
  toValue: (found: RegExpExecArray, before: string) => string | null,
): Said[] {
  return [...text.matchAll(pattern)].flatMap((found) => {
    const { index: start, 0: written } = found;
    const value = toValue(found, text.slice(Math.max(start - 80, 0), start));
    if (value === null) return [];
    return { extracted: written.replaceAll(/\s+/g, ' ').trim(), value, start, end: start + written.length };
  });
}

function furtherLicences(text: string, from: number): Said[] {
  const further: Said[] = [];
  let end = from;
  while (true) {
    const found = NEXT_LICENCE.exec(text.slice(end, end + 80));
    if (!found) return further;
    const [written, number] = found as unknown as [string, string];
    end += written.length;
    further.push({ extracted: number, value: lettersOf(number), start: end - number.length, end });
  }
}

export function byPlace(a: Said, b: Said): number {
  return a.start - b.start;
}

function digitsOf(text: string): string {
  return text.replaceAll(/\D/g, '');
}

function phoneOf(text: string): string {
  return digitsOf(text).replace(/^610?/, '0');
}

function lettersOf(text: string): string {
  return text.toUpperCase().replaceAll(/[^A-Z\d]/g, '');
}

/** In months, since a year's warranty is one of twelve months. */
function durations(text: string, pattern: RegExp): Said[] {
  return said(text, pattern, ([, lifetime, count, unit]) => {
    if (lifetime) return 'lifetime';
    const word = count!.toLowerCase();
    const amount = NUMBERS.includes(word) ? NUMBERS.indexOf(word) : Number(word);
    if (/^day/i.test(unit!)) return `${amount} days`;
    return `${/^m/i.test(unit!) ? amount : amount * 12} months`;
  });
}
