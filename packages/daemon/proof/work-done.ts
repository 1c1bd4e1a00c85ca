import { decodeHTML } from 'entities';
import type { IsHarmless } from './harmless-words.ts';
import { REMOVED, TELLING_WORDS } from './telling-words.ts';

/** No import has ever kept more of a description. */
export const LONGEST_SUMMARY = 1_000;

/** Some programs keep what was typed as the markup of a page. */
const TAG = /<\/?[a-z][^<>]*>/gi;
const GAP = RegExp.escape(REMOVED);
const WORD_WITH_GAP = new RegExp(String.raw`(?<!\S)\S*${GAP}\S*`, 'g');
/** A street took its full stop with it. */
const SENTENCE_END = new RegExp(String.raw`(?<=[.!?])\s+|\n+|(?<=${GAP})\s+(?=\p{Lu}\p{Ll})`, 'u');
const CLAUSE_END = /[,;:]\s+|[()]|\s[-–]\s/;

const UNIT =
  'x|[mck]?m|m[23]|sqm|lm|m?l|lt|ltr|k?g|t|k?wh?|v|a|amps?|hp|psi|kpa|mins?|hr?s?|hours?|days?|wks?|weeks?|inch|%|"|[gt]b';
const NUMBER = String.raw`\d+(?:[.,/-]\d+)*`;
const TIMES = String.raw`\s?x\s?${NUMBER}`;
/** As "36m2", "2 hrs", "x4" and "900 x 1950 mm" are. */
const AMOUNT = String.raw`(?<!\S)(?:${NUMBER}(?:${TIMES})+|${TIMES}|x?${NUMBER}(?:${TIMES})*\s?(?:${UNIT}))(?![\p{L}\d]|[.,]\d)`;
const AMOUNTS = new RegExp(AMOUNT, 'giu');
const AMOUNTS_AND_WORDS = new RegExp(String.raw`${AMOUNT}|[\p{L}\d](?:\S*[\p{L}\d])?|[+&]`, 'giu');

/** They say nothing at either end of a clause. */
const LOOSE = new Set(
  `+ & a an the and or but so n w with for from to of at by in on as is was were are be has had have that this it while after
   before because since when where if following ok customer client ms`.split(/\s+/),
);

/** A word after these, with a capital of its own, is a name, even of a dog called Biscuit. */
const NAMED =
  /^(?:mrs?|ms|miss|dr|tenant|owner|agent|neighbour|for|with|w|by|via|dogs?|cats?|pup|puppy|horse)$/i;
/** Without these, a clause would say the opposite. */
const DENIAL =
  /(?<!\p{L})(?:no|not|never|none|cannot|\p{L}+n['’]t|(?:is|was|are|were|do|does|did|has|have|ca|could|wo)nt)(?!\p{L})/iu;
const WORK_AGAIN =
  /^(?:re)?(?:placed|paired|newed|moved|wired|keyed|sealed|set|fixed|fitted|installed|cleaned|cleared|tested|serviced|supplied|checked|unblocked|painted|mowed|cut|swapped|adjusted|patched|opened|unlocked|new)\b/i;

/**
 * What a description says of the work, and nothing else: empty when it says nothing of it. A sentence ends where it comes
 * to speak of people, since what follows mostly goes on about them. Many descriptions begin with a name, so in the opening
 * clause that alone is left out.
 */
export function workDone(description: string, isHarmless: IsHarmless): string {
  const summary = decodeHTML(description.replaceAll(TAG, '\n'))
    .trim()
    .split(SENTENCE_END)
    .map((sentence, at) => clausesOfWork(sentence, at === 0, isHarmless).join(', '))
    .filter((sentence) => sentence !== '')
    .join('. ');
  return /\p{L}{2}/u.test(summary.replaceAll(AMOUNTS, '')) ? summary : '';
}

function clausesOfWork(sentence: string, isFirst: boolean, isHarmless: IsHarmless): string[] {
  const kept: string[] = [];
  let isOfPeople = false;
  for (const [at, clause] of sentence.split(CLAUSE_END).entries()) {
    isOfPeople &&= !WORK_AGAIN.test(clause.trim());
    if (isOfPeople) continue;
    const isOpening = isFirst && at === 0;
    const [before = '', ...telling] = clause.split(TELLING_WORDS);
    isOfPeople = telling.length > 0 || (!isOpening && clause.includes(REMOVED));
    const work = DENIAL.test(clause.slice(before.length)) ? '' : harmlessPart(before, isHarmless);
    // A single word before a telling one is mostly about the same person.
    if (!isOfPeople || (isOpening && work.includes(' '))) kept.push(work);
  }
  return kept.filter((clause) => clause !== '');
}

/** The words that are known to be harmless, with their amounts, and without those that led to a word now gone. */
function harmlessPart(clause: string, isHarmless: IsHarmless): string {
  const words: string[] = clause.replaceAll(WORD_WITH_GAP, ' ').match(AMOUNTS_AND_WORDS) ?? [];
  const isWord = (word: string) =>
    /^\D/.test(word) && word.split(/[^\p{L}\d'’]+/u).every((part) => part === '' || isHarmless(part));
  const isKept = (word: string, at: number) => {
    const [before = '', after = ''] = [words[at - 1], words[at + 1]];
    if (word.replace(AMOUNTS, '') === '') return true;
    if (/^\d{1,2}$/.test(word)) return isWord(after);
    return isWord(word) && !(/^\p{Lu}\p{Ll}/u.test(word) && NAMED.test(before));
  };
  const kept = words.filter(isKept);
  // Without "cudnt", the pump was fixed, and "no" alone denies what comes next.
  const isTurned = (word: string, at: number) =>
    !isKept(word, at) && (/n['’]?t$/i.test(word) || DENIAL.test(words[at - 1] ?? ''));
  if (words.some(isTurned)) return '';
  const says = (word: string) => !LOOSE.has(word.toLowerCase());
  const isWhole = kept.length === words.length && !clause.includes(REMOVED);
  return kept.slice(isWhole ? 0 : Math.max(kept.findIndex(says), 0), kept.findLastIndex(says) + 1).join(' ');
}
