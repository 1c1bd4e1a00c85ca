import { wordPattern, wordsOf } from './phrases.ts';
import table from './trade-searches.json' with { type: 'json' };

const PLACE = '{place}';

/** The words by which trades are known. One that ends in an asterisk may go on. */
export const TRADE_WORDS: readonly string[] = table.trades.flatMap(({ words }) => words);

/** What businesses of many trades call themselves and their work, so that it tells none from others. */
export const FILLERS: ReadonlySet<string> = new Set(
  `the and of in at for my your best local emergency mobile service services solutions specialists repair repairs
  making maker makers group company clinic centre shop studio practice australia australian`.split(/\s+/),
);

/** They tell a business from others, as in "House of Hair", but not what it does. */
const OF_NO_TRADE = new Set([
  ...FILLERS,
  ...['commercial', 'domestic', 'residential', 'family', 'home', 'house', 'hot', 'personal'],
]);

/** What customers type who look for a trade near them, the most usual search first. */
export function searchesFor(trade: string, suburb: string): string[] {
  const searches =
    knownTrade(trade)?.searches ??
    table.otherwise.map((search) => search.replace('{trade}', () => trade.toLowerCase()));
  return searches.map((search) => tidy(search.replace(PLACE, () => suburb.toLowerCase())));
}

/** The same search for somebody who stands where it is made, as on a map. */
export function withoutPlace(search: string, suburb: string): string {
  const at = suburb === '' ? -1 : search.toLowerCase().lastIndexOf(suburb.toLowerCase());
  const rest = at < 0 ? search : tidy(search.slice(0, at) + search.slice(at + suburb.length));
  return rest || search;
}

/** Finds what tells one of some trades, in whichever form: "Bricklayer" does for "bricklaying". */
export function tradeFinder(trades: readonly string[]): (words: readonly string[]) => boolean {
  const own = new Set(trades.flatMap(ownWords).map(withoutEnding));
  // "Watchmaker" does for "watch repairs", but "carpet" isn't a form of "car".
  const long = [...own].filter((word) => word.length > 4).map((word) => `${word}*`);
  const telling = wordPattern([...trades.flatMap((trade) => knownTrade(trade)?.words ?? []), ...long]);
  return (words) => telling.test(words.join(' ')) || words.some((word) => own.has(withoutEnding(word)));
}

function knownTrade(trade: string) {
  const typed = wordsOf(trade).join(' ');
  return table.trades.find(({ words }) => wordPattern(words).test(typed));
}

function ownWords(trade: string): string[] {
  const typed = wordsOf(trade);
  const telling = typed.filter((word) => !OF_NO_TRADE.has(word));
  // Many write "carwash" in one.
  return [...(telling.length > 0 ? telling : typed), typed.join('')];
}

const ENDING = /(?:ations?|ments?|ings?|ists?|ians?|als?|[eo]rs?|ies|y|e?s|ed|e)$/;

function withoutEnding(word: string): string {
  const rest = word.replace(ENDING, '');
  return rest.length > 2 ? rest : word.replace(/(?<=..)s$/, '');
}

/** A search without its place mustn't end in what led to it. */
function tidy(search: string): string {
  return search
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\s+(?:near|in)$/i, '');
}
