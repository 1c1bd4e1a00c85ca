import { type PhraseFinder, wordsOf } from './phrases.ts';
import table from './trade-searches.json' with { type: 'json' };

const PLACE = '{place}';

/** The words by which trades are known. One that ends in an asterisk may go on. */
export const TRADE_WORDS: readonly string[] = table.trades.flatMap(({ words }) => words);

/** What says nothing of what a business does. */
export const FILLERS: ReadonlySet<string> = new Set(
  `the and of in at for my your best local emergency mobile service services solutions specialists repairs
  group company clinic centre shop studio practice australia australian`.split(/\s+/),
);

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

/** Finds the words that tell one of some trades, in whichever form: "Bricklayer" does for "bricklaying". */
export function tradeFinder(trades: readonly string[]): PhraseFinder {
  const telling = trades.flatMap((trade) => {
    const own = ownWords(trade);
    const known = knownTrade(trade) ?? tradeSearchedFor(own);
    return [...(known?.words ?? []), ...own.flatMap(formsOf)];
  });
  return (words) => isAnyIn(words, telling);
}

function ownWords(trade: string): string[] {
  const typed = wordsOf(trade);
  const telling = typed.filter((word) => word.length > 2 && !FILLERS.has(word));
  // "IT" is a trade too.
  return telling.length > 0 ? telling : typed;
}

/** "Bricklayer" begins like "bricklaying", but "carpet" isn't a form of "car". */
function formsOf(word: string): string[] {
  return word.length > 3 ? [`${word.slice(0, Math.max(4, word.length - 3))}*`] : [word, `${word}s`];
}

function knownTrade(trade: string) {
  const typed = wordsOf(trade);
  return table.trades.find(({ words }) => isAnyIn(typed, words));
}

/** Who makes driveways is a concreter. */
function tradeSearchedFor(words: string[]) {
  const isFor = (search: string) => words.every((word) => isAnyIn(wordsOf(search), formsOf(word)));
  return table.trades.find(({ searches }) => searches.some(isFor));
}

/** A word of a trade stands alone; one that ends in an asterisk may go on. */
function isAnyIn(words: string[], ofTrades: readonly string[]): boolean {
  const text = ` ${words.join(' ')} `;
  return ofTrades.some((word) => text.includes(word.endsWith('*') ? ` ${word.slice(0, -1)}` : ` ${word} `));
}

/** A search without its place mustn't end in what led to it. */
function tidy(search: string): string {
  return search
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\s+(?:near|in)$/i, '');
}
