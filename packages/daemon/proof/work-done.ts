import type { IsHarmless } from './harmless-words.ts';
import { TELLING_WORDS } from './telling-words.ts';

/** Stands in a description where a name, a number or a street was removed. */
export const REMOVED = '[removed]';
const TITLED = /\b(?:mrs?|ms|miss|dr)\b\.? \[removed\]/gi;
const LEADING = /^(?:\s*\[removed\][\s,:;.-]+)+/;
/** Their full stop ends no sentence. */
const ABBREVIATION = /\b(no|ph|st|rd|ave|apt|approx|min|max|incl|ext|int)\.\s+/gi;
/** A street took its full stop with it. */
const SENTENCE_END = /(?<=[.!?])\s+|\n+|(?<=\[removed\])\s+(?=\p{Lu}\p{Ll})/u;
const CLAUSE_END = /[,;:()]+(?:\s+|$)|\s[-–]+\s|\s+(?=\()/;

const UNIT =
  'x|mm|cm|k?m|m[23]|sqm|lm|l|lt|ltr|ml|k?g|t|k?w|kva|v|a|amp|ah|hz|hp|psi|kpa|bar|deg|c|mins?|hr?s?|days?|wks?|yrs?|%|ft|"|[gtm]b|k';
const UNIT_ALONE = new RegExp(`^(?:${UNIT})$`, 'i');
/** As "36m2", "x4" or "4x2" are. */
const AMOUNT = new RegExp(`^(?:x?\\d+(?:[.,x/-]\\d+)*(?:${UNIT})|x\\d+|\\d+x\\d+|[+&])$`, 'i');
const COUNT = /^\d{1,2}(?:\.\d+)?$/;

/** They say nothing at either end of a clause. */
const LOOSE = new Set(
  `+ & a an the and or but so n w x with for from to of at by in on as is was were are be been has had have got gets wants
   wanted said says needs this that it its they their we our us you your who when where if then than while because re just
   still also ok customer customers cust client clients`.split(/\s+/),
);

/**
 * What a description says of the work, and nothing else: empty when it says nothing of it. A sentence ends where it comes
 * to speak of people, since what follows mostly goes on about them. Many descriptions begin with a name, so in the opening
 * clause that alone is left out.
 */
export function workDone(description: string, isHarmless: IsHarmless): string {
  const sentences = description
    .trim()
    .replaceAll(TITLED, REMOVED)
    .replace(LEADING, '')
    .replaceAll(ABBREVIATION, '$1 ')
    .split(SENTENCE_END)
    .map((sentence, at) => harmlessClauses(sentence, at === 0, isHarmless).join(', '));
  const summary = sentences.filter((sentence) => sentence !== '').join('. ');
  const words = summary.match(/(?<!\S)\p{L}{2,}/gu) ?? [];
  return words.some((word) => !UNIT_ALONE.test(word)) ? summary : '';
}

function harmlessClauses(sentence: string, isFirst: boolean, isHarmless: IsHarmless): string[] {
  const kept: string[] = [];
  for (const [at, clause] of sentence.split(CLAUSE_END).entries()) {
    const isOpening = isFirst && at === 0;
    // Many write "shes" and "keys in the shed".
    const plain = clause.replaceAll(/['’]/g, '');
    const tellsAt = plain.search(TELLING_WORDS);
    if (tellsAt >= 0 || (!isOpening && clause.includes(REMOVED))) {
      const before = isOpening ? harmlessPart(plain.slice(0, tellsAt), isHarmless) : [];
      // A single word there is mostly about the same person.
      if (before.length > 1) kept.push(before.join(' '));
      break;
    }
    kept.push(harmlessPart(clause, isHarmless).join(' '));
  }
  return kept.filter((clause) => clause !== '');
}

/** The words that are known to be harmless, with their amounts, and without those that led to a word now gone. */
function harmlessPart(clause: string, isHarmless: IsHarmless): string[] {
  const words = clause
    .replaceAll(/[\p{L}\d/]*\[removed\][\p{L}'’]*/gu, ' ')
    .split(/\s+/)
    .map((word) => word.replaceAll(/^[^\p{L}\d+&]+|[^\p{L}\d%"+&]+$/gu, ''));
  const isWord = (word: string) =>
    /^\p{L}/u.test(word) && word.split(/[-/&+]/).every((part) => part === '' || isHarmless(part));
  const kept = words.filter((word, at) => {
    const [before = '', after = ''] = [words[at - 1], words[at + 1]];
    if (AMOUNT.test(word)) return true;
    if (/^\d/.test(word)) return UNIT_ALONE.test(after) || (COUNT.test(word) && isWord(after));
    if (UNIT_ALONE.test(word) && /^\d/.test(before)) return true;
    // A single capital among small letters is a name, even of a dog called Biscuit.
    const isName = /^\p{Lu}\p{Ll}/u.test(word) && /^\p{Ll}/u.test(before) && !/^\p{Lu}/u.test(after);
    return isWord(word) && !isName;
  });
  const says = (word: string) => !LOOSE.has(word.toLowerCase());
  return kept.slice(Math.max(kept.findIndex(says), 0), kept.findLastIndex(says) + 1);
}
