import type { FactValues } from '../../facts-for-claims.ts';
import { plainText } from './plain-text.ts';

/** One text or number of a fact, with the words of its key and of those inside its value. */
export interface FactText {
  factKey: string;
  /** "licences plumbing" for the number in {"licences": {"plumbing": 48213}}. */
  key: string;
  /** What it is called beside it, in one of a list: "call out" for the price in [{"name": "Call-out", "price": 89}]. */
  label: string;
  text: string;
}

const NOT_OURS = 'old|former|previous|expired|competitors?|suppliers?';
/** Keys such as "old_phone" and "areas_not_served", whose values nobody may claim. But "licence_no" has a number. */
const OF_NO_USE = new RegExp(
  `\\b(?:no(?! ?\\d*$)|not|never|excl\\w*|except|outside|cancelled|wrong|${NOT_OURS})\\b`,
);
/** Prices and lists say that of other things too: "no_show", "old_tiles_out" and "Cancelled booking" have a fee. */
const HOLDS_NO_MORE = new RegExp(
  [
    `(?:^|, )(?:${NOT_OURS})(?:(?: \\w+)? (?:phone|mobile|number|licen[cs]e|price|fee|call ?out(?: fee)?))?(?:,|$)`,
    '(?:^|, |licen[cs]e )(?:expired|cancelled)(?:,|$)',
    '\\b(?:not|no longer) (?:served|offered|valid|in use)(?:,|$)',
  ].join('|'),
);

export function factTexts(facts: FactValues): FactText[] {
  return Object.entries(facts)
    .flatMap(([factKey, value]) => textsOf(factKey, spelledOut(factKey), value))
    .filter(({ key, label, text }) => {
      return !(/\$|^\d{1,4}$/.test(text) ? HOLDS_NO_MORE : OF_NO_USE).test(key) && !HOLDS_NO_MORE.test(label);
    });
}

/** Under these keys, owners are asked to save prices as pages word them: "Wash, ring 9335 1234 to book: $45". */
export const IN_WORDS_OF_PAGES = /^prices(?:_\d+)?$/;

/** Owners are asked to save several prices as "Wash: $45 | Full groom: $85". Any other text is one part, as "Deck: $50 | $60" is. */
export function pricesListed(text: string): string[] {
  const parts = text.split(' | ');
  return parts.every((part) => /\p{L}{2}/u.test(part) && /\$ ?\d/.test(part)) ? parts : [text];
}

function textsOf(factKey: string, key: string, value: unknown, label = ''): FactText[] {
  if (value === null) return [];
  if (typeof value !== 'object')
    return pricesListed(plainText(String(value))).map((text) => ({ factKey, key, label, text }));
  if (Array.isArray(value))
    return value.flatMap((each) =>
      textsOf(factKey, key, each, [label, labelsIn(each)].filter(Boolean).join(', ')),
    );
  return Object.entries(value).flatMap(([part, each]) =>
    textsOf(factKey, `${key} ${spelledOut(part)}`, each, label),
  );
}

/** What one of a list is called in itself: {"name": "Call-out", "price": 89}. */
function labelsIn(value: unknown): string {
  if (value === null || typeof value !== 'object') return '';
  return Object.values(value)
    .filter((each) => typeof each === 'string' && /^(?!.*\d{3})[^$]{0,60}[a-z]{3}[^$]{0,60}$/i.test(each))
    .map((each) => spelledOut(each).trim())
    .join(', ');
}

/** A key has no other way to write "6.6kW" and "2.5 hours" than "6_6kw" and "2_5_hours". */
function spelledOut(key: string): string {
  return key
    .replaceAll(/([a-z])([A-Z])/g, '$1 $2')
    .replaceAll(/(?:(?!(?<=\d)\.\d)[^A-Za-z\d])+/g, ' ')
    .replaceAll(/(?<=\b\d) (?=\d(?:[a-z]| (?:hours?|hrs?|k?[gmw]|metres?|litres?)\b))/gi, '.')
    .toLowerCase();
}
