/** What may stand between two digits: "(03) 5550-0142", "0412.345.678". */
const GAP = String.raw`[\s().\/\u2010-\u2015-]{0,3}`;
const ABROAD = String.raw`(?:\+|00(?:11)?${GAP})?61${GAP}(?:0${GAP})?`;
const ANY_NUMBER = new RegExp(
  String.raw`(?<![\d.])(?:(?:${ABROAD}|\(?0${GAP})[23478](?:${GAP}\d){8}|1[38]00(?:${GAP}\d){6}|13(?:${GAP}\d){4})(?!\d)`,
  'g',
);
/** As on the keys of a phone: "1300 PLUMBER". */
const KEYS = ['abc', 'def', 'ghi', 'jkl', 'mno', 'pqrs', 'tuv', 'wxyz'];

/** The numbers in a text, as they are written there. */
export function phoneNumbersIn(text: string): string[] {
  // "13 HIGH ST" is far more often a house than a number in letters. The 13 stays: "13 22 13 Open all day" ends in one.
  const numbers = inDigits(text.replaceAll(/\b13(?=[ -]?[A-Z])/g, '$&,'));
  return [...numbers.matchAll(ANY_NUMBER)].map(([number]) => number.replaceAll(/\s+/g, ' '));
}

/** Whether a text has a number in any of the usual spellings, which for a landline may leave out the area code. */
export function hasPhoneNumber(text: string, number: string): boolean {
  const digits = dialled(inDigits(number));
  if (digits.length < 6) return false;
  const isLandline = /^0[2378]\d{8}$/.test(digits);
  const spelt = (part: string) => [...part].join(GAP);
  const whole = digits.startsWith('0') ? `(?:${ABROAD}|0${GAP})${spelt(digits.slice(1))}` : spelt(digits);
  // What stands before a number without an area code must be none.
  const local = isLandline ? `|(?<!\\d${GAP})${spelt(digits.slice(2))}` : '';
  return new RegExp(`(?:(?<!\\d)${whole}${local})(?!\\d)`).test(inDigits(text));
}

function dialled(number: string): string {
  return number.replaceAll(/\D/g, '').replace(/^(?:00(?:11)?)?610?(?=[23478]\d{8}$)/, '0');
}

function inDigits(text: string): string {
  return text.replaceAll(/\b(1[38]00|13)([ -]?)([A-Z][A-Z -]{3,11})\b/g, (_, start, gap, word: string) => {
    const keyed = [...word.toLowerCase()]
      .filter((letter) => /[a-z]/.test(letter))
      .map((letter) => KEYS.findIndex((letters) => letters.includes(letter)) + 2);
    // Letters beyond the number's length are for the eye.
    return `${start}${gap}${keyed.slice(0, start.length === 4 ? 6 : 4).join('')}`;
  });
}
