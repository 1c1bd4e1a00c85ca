import { LOCALE } from '#shared/plain-date.ts';
import type { FactText } from './fact-texts.ts';
import { findSaid, type Said } from './said.ts';
import { placesAmong, STATE, STREET } from './suburb-names.ts';

const AMOUNT = String.raw`(\d{1,3}(?:,\d{3})+|\d+)(\.\d{1,2})?(?:\s?(million|mill?|m|thousand|k)\b)?(?![\d}]|[.,]\d)`;
const AMOUNTS = new RegExp(AMOUNT, 'gi');
/** Both ends of a range are one price: "$450 to $650" or "between $450 and $650". */
const PRICE = new RegExp(
  String.raw`(?<![\w$])(?:A|AUD?\s?)?\$\s?${AMOUNT}(?:(?:\s?(?:-|(?:up )?to)\s?|(?<=\bbetween \$[\d,.]{1,15}) and )\$${AMOUNT}|-${AMOUNT}(?! ?[a-z]))?`,
  'gi',
);
/** Beside a price it only says what that includes. */
const NO_CALLOUT_FEE =
  /(?<!\$[^.\n]{0,80})\b(?:no|free|zero) call[ -]?outs?(?: fees?| charges?| costs?)?\b(?![^.\n]{0,80}\$)/gi;
/** In programs, "$1" is what a pattern found, or a place to be filled in, and "$2" the next one: '$1 $2', '$3/$2/$1'. */
const FILLED_IN = /["'`(/=]\s?(?:\$\d[^\w\n$]{1,3})*\$1\b.*$/;
/**
 * In data, prices have no sign. "Half price: 3 days only" is no such entry, "price = 9;" a program's, and 0 only keeps a
 * place.
 */
const PRICE_IN_DATA =
  /^[-:[]? ?["']?(?:low|high|min|max)?price["'\]]?\s?(?::|=>?)\s?["'{]?(?=[0.]*[1-9])(\d{1,3}(?:,\d{3})+|\d+)(\.\d\d?)?["'}]?(?=,?(?:$| #| \/\/))/gim;
/** Keys of texts that state no price. */
const NO_PRICE = /\b(?:address|postcode|abn|licen[cs]e|warranty|guarantee)\b/;
/** Keys of numbers that are none: "years_in_business", "drains_cleared", but not "tyre_fitted". */
const COUNTED =
  /\b(?:years|year$|since|founded|established|staff|team|reviews?|ratings?|stars?|customers|jobs|hours|days|kms?|radius|phone|mobile)\b|s [a-z]+ed$/;
/** "4/12 Church Street", and of "Shop 12, 45 Beach Road" all behind "Shop". */
const ADDRESS = new RegExp(
  `(?:\\d+[,/] ?)?\\d+[A-Za-z]?(?: \\p{Lu}[\\p{L}'’-]+){1,3} (?:${STREET})(?!\\p{L})`,
  'gu',
);
/** What stands behind "Port Adelaide", as in "Port Adelaide SA 5015". */
const POSTCODE_OR_YEAR = new RegExp(`^,?(?: (?:${STATE}),?)? (?:19|[2-9]\\d)\\d\\d\\b`);
/** What a number is of that is no price. */
const UNIT =
  '(?:min(?:ute)?s?|h(?:ou)?rs?|h|days?|weeks?|months?|mths?|ye?a?rs?|[ck]?m|mm|sqm|km|inch|kg|l|litres?|[ap]m|people|kids|persons?)\\b';
/** "single 50 queen 70", "95 (120 on saturdays)" or "from 45 per room", but not "2 bedrooms" or "0491 570 157". */
const BARE_PRICE = new RegExp(
  String.raw`(?<![\w.,:/-]|\d |\b(?:to|over|under|within|since|max|min|serves|sleeps|feeds) )(?!0\d)\d[\d,]*(?<!,)(?:\.\d{1,2})?(?:\s?mill?(?:ion)?\b)?(?![\w%:/]|[.,-]\d| \d{3}|\s?-?${UNIT})(?:(?<=[a-z] \S+)|(?! [a-z]{3})|(?<=\d\d))`,
  'gi',
);
/** In "45/hr min 2 hrs", nothing else tells that 45 is a price. */
const ANY_NUMBER = /(?<![\w.,:-]|\d{3} )(?!0\d)\d[\d,]*(?:\.\d{1,2})?(?![\d%]|[.,:-]\d| \d{3})/g;
/** By the first letter, as in "2k" and "3 million". */
const TIMES: Readonly<Record<string, number>> = { k: 1e3, t: 1e3, m: 1e6 };

/** The amounts of money that a page states. */
export function amountsOn(text: string): Said[] {
  return [PRICE, PRICE_IN_DATA]
    .flatMap((pattern) =>
      findSaid(text, pattern, (found, before) => {
        const [next] = /^.{0,10}/.exec(text.slice(found.index))!;
        const isPlace = /^\$\d$/.test(found[0]) && FILLED_IN.test(before + next);
        return isPlace ? null : amountOf(found);
      }),
    )
    .concat(noFees(text))
    .sort((one, other) => one.start - other.start);
}

/** With the sign that data leaves out: { price: 95 }. */
export function writtenAmount({ extracted, start, end, value }: Said): string {
  const written = extracted.slice(0, end - start);
  return /^\D*$|\$/.test(written) ? written : DOLLARS.format(Number(value));
}

/** "$95", "$1,850" and "$99.50" */
const DOLLARS = new Intl.NumberFormat(LOCALE, {
  style: 'currency',
  currency: 'AUD',
  trailingZeroDisplay: 'stripIfInteger',
});

/** Those that a fact states. */
export function amountsIn({ key, label, text }: FactText): Said[] {
  const none = noFees(text);
  if (none.length > 0)
    return [...none, ...findSaid(text, PRICE, amountOf)].sort((one, other) => one.start - other.start);
  // "Free in business hours, $180 after hours" is held against its amount.
  const free = /^(?:free|nil|none|no (?:fee|charge))\b(?=[^$]*$)/gi;
  if (/\bcall ?out\b/.test(`${key} ${label}`) && text.search(free) !== -1)
    return findSaid(text, free, () => '0');
  const isPrice = /\b(?:price|fee|cost|rate|charge|call ?out|quote|amount)s?\b/.test(key);
  const bare = /^\s*(?:AUD\s?)?\d[\d,]*(?:\.\d{1,2})?(?:\s?AUD)?\s*$/g;
  return findSaid(text, PRICE, amountOf).concat(isPrice ? findSaid(text, bare, amountOf) : []);
}

/** What may be amounts too: owners write {"oven_clean": 90, "carpet_clean": "from 45 per room"}. */
export function amountsGuessedIn(fact: FactText): Said[] {
  return findSaid(withPricesOnly(fact), BARE_PRICE, amountOf);
}

/** All numbers of a text without "$", since any may be an amount: "45/hr min 2 hrs". */
export function numbersIn(fact: FactText): string[] {
  return findSaid(withPricesOnly(fact), ANY_NUMBER, amountOf).map(({ value }) => value);
}

/** A text whose numbers may be prices, or none. */
function withPricesOnly({ key, text }: FactText): string {
  const isCount = /^\D?\d+\D?$/.test(text) && COUNTED.test(key.replaceAll(/\b(?:an?|per|\d+) [a-z]+/g, ''));
  if (text.includes('$') || NO_PRICE.test(key) || isCount) return '';
  // Removals may cost "Sydney 2400, Melbourne 3450".
  const isOfPrices = /\b(?:price|fee|cost|rate)s?\b/.test(key);
  const isOfPlaces = placesAmong(text).some((place) =>
    text
      .split(place)
      .slice(1)
      .some((behind) => POSTCODE_OR_YEAR.test(behind)),
  );
  const withoutAddress = text.replaceAll(ADDRESS, (address) => ' '.repeat(address.length));
  return isOfPlaces && !isOfPrices ? '' : withoutAddress;
}

/** "No" is the amount, and "call-out fee" what it is for. */
function noFees(text: string): Said[] {
  return findSaid(text, NO_CALLOUT_FEE, () => '0').map((fee) => {
    return { ...fee, end: fee.start + fee.extracted.indexOf(' ') };
  });
}

/** "450", and "450-650" for a range. */
function amountOf({ 0: written }: RegExpExecArray): string {
  return Array.from(written.replace('}', '').matchAll(AMOUNTS), ([, whole, cents = '', times = '']) => {
    return String(Number(whole!.replaceAll(',', '') + cents) * (TIMES[times.charAt(0).toLowerCase()] ?? 1));
  }).join('-');
}
