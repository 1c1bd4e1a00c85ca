import { readFileSync } from 'node:fs';
import { PLACES } from './places.ts';
import { TRADE_WORDS } from './trade-searches.ts';

/** How everyday words go on, as in "sparky", "painter", "lighting" and "sharpening". */
const FORMS = '(?:en)?(?:e?[dr]s?|ings?)|y|ies';

/**
 * The pattern of the names that begin with a word. Towns and everyday words are none: "Campbelltown" isn't Campbell's, nor is
 * an "electrician" Electric Bros.
 */
export function longerNames(word: string): string {
  const own = word.toLowerCase();
  const tradeWords = TRADE_WORDS.map((each) => each.replace('*', ''));
  const others = [own, ...PLACES.keys(), ...tradeWords, ...everydayWords(own)];
  const rests = others
    .filter((other) => other.startsWith(own))
    // Conveyance, but conveyancing
    .map((other) => other.slice(own.length).replace(/e$/, 'e?'));
  return `${word}(?!(?:${rests.join('|')})(?:${FORMS}|s)?(?!\\S))\\S*`;
}

/** The words of the dictionary that begin so. It is read each time, since that takes a millisecond and keeps nothing. */
function everydayWords(beginning: string): string[] {
  const dictionary = readFileSync(new URL('index.dic', import.meta.resolve('dictionary-en-au')), 'utf8');
  return dictionary.match(new RegExp(`^${beginning}[a-z]*`, 'gm')) ?? [];
}
