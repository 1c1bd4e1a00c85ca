import { validateAbn } from '../../../facts/validate-abn.ts';
import { isThing, KNOWN_SUBURB } from './suburb-names.ts';

export interface FoundClaim {
  /** As it is written. */
  extracted: string;
  /** One spelling for the same claim, however it is written. */
  value: string;
  /** The line that it stands in, or what is near it in a long one. */
  line: string;
}

export interface ClaimKind {
  category: string;
  find(text: string): FoundClaim[];
  /** Whether a fact of this key states the one truth about such claims, so that any other is wrong. */
  rules(factKey: string, line: string): boolean;
}

const NUMBERS = [
  '',
  'one',
  'two',
  'three',
  'four',
  'five',
  'six',
  'seven',
  'eight',
  'nine',
  'ten',
  'eleven',
  'twelve',
];

/** A number without a unit is of something else, also right before the warranty's own. */
const DURATION = `(lifetime|(?:\\d{1,3}|${NUMBERS.slice(1).join('|')})(?=[\\s-]{0,3}(?:year|yr|month|day)))[\\s-]{0,3}(year|yr|month|day)?s?\\b`;
const WARRANTY_OF = new RegExp(
  `\\b${DURATION}['’.]?(?:[\\s-]{1,3}\\w{1,20}){0,3}?[\\s-]{1,3}(?:warrant|guarantee)\\w{0,9}`,
  'gi',
);
const WARRANTY_FOR = new RegExp(
  `\\b(?:warrant|guarantee)\\w{0,9}(?:[\\s:-]{1,3}[a-z]{1,20}){0,3}[\\s:-]{1,3}${DURATION}`,
  'gi',
);

/** The business facts that a page may only state as they are. */
export const CLAIM_KINDS: readonly ClaimKind[] = [
  {
    category: 'abn',
    find: (text) =>
      matches(text, /(?<![\d.])\d{2}[ -]?\d{3}[ -]?\d{3}[ -]?\d{3}(?!\.?\d)/g, ([number], before) => {
        const digits = digitsOf(number);
        // Many things have eleven digits. A number with this name is a claim also when it is a wrong one.
        return validateAbn(digits).valid || /\bA\.?B\.?N\b/i.test(before.slice(-20)) ? digits : null;
      }),
    rules: (key) => /abn|business_reg/i.test(key),
  },
  {
    category: 'phone',
    find: (text) =>
      matches(
        text,
        /(?<![\d.+])(?:(?:\+?61[ -]?(?:\(0\))?|\(?0)[23478]\)?(?:[ -]?\d){8}|1[38]00(?:[ -]?\d){6}|13(?:[ -]?\d){4})(?!\d|[.-]\d)/g,
        ([number]) => digitsOf(number).replace(/^610?/, '0'),
      ),
    rules: (key) => /phone|mobile|tel/i.test(key),
  },
  {
    category: 'licence',
    find: (text) =>
      matches(
        text,
        /\b(?:licen[cs]ed?|lic|QBCC|VBA|EC|REC|PGE)\b[\s.:#-]{0,4}(?:number|no|nr|#)?[\s.:#-]{0,4}((?:[A-Z]{1,4}[ -]?)?\d{3,10}[A-Z]?)\b/gi,
        (found) => lettersOf(found[1]!),
      ),
    rules: (key) => /licen[cs]e/i.test(key),
  },
  {
    category: 'warranty',
    find: (text) => [
      ...matches(text, WARRANTY_OF, ([, count, unit]) => duration(count!, unit)),
      ...matches(text, WARRANTY_FOR, ([, count, unit]) => duration(count!, unit)),
    ],
    rules: (key) => /warrant|guarantee/i.test(key),
  },
  {
    category: 'price',
    find: (text) =>
      // In the data of a page, which Google shows, prices have no sign.
      [
        /(?<![\w$])(?:A(?:UD?)?\s?)?\$\s?(\d{1,3}(?:,\d{3})+|\d+)(\.\d\d)?(?![\d}]|[.,]\d)/g,
        /"(?:low|high|min|max)?price"\s{0,9}:\s{0,9}"?(\d+)(\.\d\d?)?(?![\d.])"?/gi,
      ].flatMap((pattern) =>
        matches(text, pattern, ([written, whole, cents = ''], before) => {
          // In programs, "$1" is what a pattern found.
          if (/^\$\d$/.test(written) && /replace\w*\([^\n]*$/.test(before)) return null;
          const amount = Number(whole!.replaceAll(',', '') + cents);
          return amount > 0 ? String(amount) : null;
        }),
      ),
    // A business has many prices. This one is of what the line speaks of.
    rules: (key, line) => {
      const words = key
        .split(/[^a-z]+/i)
        .filter((word) => word !== '' && !/^(?:price|fee|cost|from|rate)$/i.test(word));
      return (
        /price|fee|cost|rate/i.test(key) &&
        words.length > 0 &&
        words.every((word) => line.toLowerCase().includes(word.toLowerCase()))
      );
    },
  },
  {
    category: 'suburb',
    find: (text) =>
      // The table has the suburbs of the larger cities. Others are told by what is said of them.
      [SERVED, WITH_STATE, IN_DATA, KNOWN_SUBURB].flatMap((pattern) =>
        [...text.matchAll(pattern)].flatMap((found) =>
          found[1]!
            .split(/,|&|\band\b/)
            .map((name) => name.replaceAll(/["[\]]/g, '').trim())
            .filter((name) => /^[A-Z]/.test(name) && !NO_SUBURB.test(name))
            .map((name) => {
              // "Serving Fremantle Homes" speaks of Fremantle.
              const [known = name] = pattern === KNOWN_SUBURB ? [] : (name.match(KNOWN_SUBURB) ?? []);
              return { extracted: known, value: placeOf(known), line: known };
            })
            .filter(({ extracted }) => pattern !== SERVED || !isThing(extracted)),
        ),
      ),
    rules: () => false,
  },
];

/** Also "O’Connor" and "McMahons". */
const NAME_PART = "[A-Z][A-Za-z'’-]{0,30}[a-z]";
const NAME = `${NAME_PART}(?: ${NAME_PART}){0,2}`;
/** Who or what is said to be in a place: "plumbers in", "repairs across". */
const OF_THE_TRADE =
  '[A-Za-z]{1,20}(?:er|or|ian|ist|service|repair|installation|job|home)s?|[Ww]ork(?:ed|ing)?';
const SERVED = new RegExp(
  `\\b(?:[Ss]erv(?:e|es|ing|icing)|[Cc]overing|[Bb]ased in|[Ll]ocated in|(?:${OF_THE_TRADE}|[Ss]ervices?|[Rr]epairs?|[Jj]obs?|[Hh]omes?) (?:in|near|across|throughout|around)) (${NAME}(?:(?:, | and | & )${NAME})*)`,
  'g',
);
const WITH_STATE = new RegExp(`\\b(${NAME}),? (?:NSW|VIC|QLD|SA|WA|TAS|ACT|NT)\\b`, 'g');
const IN_DATA = /"?(?:addressLocality|areaServed)"?\s*[:=]\s*(\[[^[\]]*\]|"[^"]+")/g;
const NO_SUBURB =
  /^(?:Australia|Google|January|February|March|April|May|June|July|August|September|October|November|December|(?:Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day|The|Our|Your|Every|All)\b/;

/** A place as it is compared. */
export function placeOf(name: string): string {
  return name
    .toLowerCase()
    .replaceAll(/[^a-z]+/g, ' ')
    .trim();
}

/** Pages are often stored as one line. */
const NEAR = 300;

function matches(
  text: string,
  pattern: RegExp,
  toValue: (found: RegExpExecArray, before: string) => string | null,
): FoundClaim[] {
  return [...text.matchAll(pattern)].flatMap((found) => {
    const value = toValue(found, text.slice(Math.max(found.index - 80, 0), found.index));
    if (value === null) return [];
    return { extracted: found[0].replaceAll(/\s+/g, ' ').trim(), value, line: lineAround(text, found) };
  });
}

function lineAround(text: string, { 0: claim, index }: RegExpExecArray): string {
  const end = index + claim.length;
  const before = text
    .slice(Math.max(index - NEAR, 0), index)
    .split('\n')
    .at(-1);
  const [after] = text.slice(end, end + NEAR).split('\n');
  return `${before}${claim}${after}`;
}

function digitsOf(text: string): string {
  return text.replaceAll(/\D/g, '');
}

function lettersOf(text: string): string {
  return text.toUpperCase().replaceAll(/[^A-Z\d]/g, '');
}

/** In months, since a year's warranty is one of twelve months. */
function duration(count: string, unit: string | undefined): string | null {
  const word = count.toLowerCase();
  if (word === 'lifetime') return word;
  if (!unit) return null;
  const amount = NUMBERS.includes(word) ? NUMBERS.indexOf(word) : Number(word);
  if (/^day/i.test(unit)) return `${amount} days`;
  return `${/^month/i.test(unit) ? amount : amount * 12} months`;
}
