import { wordsOf } from './phrases.ts';
import table from './trade-searches.json' with { type: 'json' };

const PLACE = '{place}';

/** The words by which trades are known. One that ends in an asterisk may go on. */
export const TRADE_WORDS: readonly string[] = table.trades.flatMap(({ words }) => words);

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

/** Whether a text says what a business does, in whichever form: "Bricklayer" does for "bricklaying". */
export function namesTrade(text: string, trade: string): boolean {
  const typed = wordsOf(trade);
  const telling = typed.filter((word) => word.length >= 3);
  const starts = telling.map((word) => `${word.slice(0, Math.max(4, word.length - 3))}*`);
  // "IT" is a trade too.
  const own = starts.length > 0 ? starts : typed;
  const plain = wordsOf(text).join(' ');
  return [...(knownTrade(trade)?.words ?? []), ...own].some((word) => isIn(plain, word));
}

function knownTrade(trade: string) {
  return table.trades.find(({ words }) => words.some((word) => isIn(trade, word)));
}

/** A word stands alone; one that ends in an asterisk may go on. */
function isIn(text: string, word: string): boolean {
  const start = RegExp.escape(word.replace(/\*$/, ''));
  return new RegExp(
    `(?<![\\p{L}\\p{N}])${start}${word.endsWith('*') ? '' : '(?![\\p{L}\\p{N}])'}`,
    'iu',
  ).test(text);
}

/** A search without its place mustn't end in what led to it. */
function tidy(search: string): string {
  return search
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/\s+(?:near|in)$/i, '');
}
