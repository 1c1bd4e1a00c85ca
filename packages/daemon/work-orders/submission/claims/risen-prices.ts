import type { FactValues } from '../../facts-for-claims.ts';
import { writtenAmount } from './amounts.ts';
import type { Doubts } from './ask-for-facts.ts';
import { correction } from './correction.ts';
import { IN_WORDS_OF_PAGES } from './fact-texts.ts';
import { likeness, savedFor } from './price-auditor.ts';
import { amountFor, wordingOf } from './price-wording.ts';
import { type PagePrice, type SavedPrice, savedPrices } from './prices.ts';
import { withoutMarks } from './without-marks.ts';

/** What the owner can save of a fact whose prices have risen, and how it words these. */
export interface RisenFact {
  text: string;
  prices: readonly string[];
}

/**
 * Finds the facts in the owner's own words that have old prices, by their keys. New ones often contradict nothing there: a page
 * had "Follow-up (30 min) $89" and now has $95, and the fact says "standard follow up $89". What the work contradicts is
 * corrected already. What other orders ask for is gone on from, so that no answer takes back another one.
 */
export function risenFacts(
  doubts: Doubts<PagePrice, SavedPrice>,
  corrected: FactValues,
): Map<string, RisenFact> {
  const { facts, asked = {} } = doubts.grounds;
  const saved = pricesOf(facts);
  const byKey = Map.groupBy(saved, ({ factKey }) => factKey);
  const amounts = new Map([...byKey].flatMap(([key, prices]) => changedAmounts(prices, corrected[key])));
  const uncorrected = saved.filter((price) => !amounts.has(price));
  for (const [price, successor] of successors(doubts, uncorrected))
    amounts.set(price, amountFor(price, successor));
  const risen = new Map<string, RisenFact>();
  for (const [key, prices] of byKey) {
    if (!isInOwnWords(prices)) continue;
    const withOthers = new Map([...changedAmounts(prices, asked[key]), ...amounts]);
    const written = { [key]: facts[key] };
    for (const [at, price] of prices.entries()) {
      const place = withOthers.has(price) && pricesOf(written)[at];
      if (place)
        Object.assign(written, Object.fromEntries(correction(place, withOthers.get(price)!, written)));
    }
    // Where the work contradicts it, what another order asks for may be wrong as well, so that is named too.
    const isNamed = (price: SavedPrice) => amounts.has(price) || corrected[key] !== facts[key];
    const old = changedAmounts(prices, written[key]).flatMap(([price]) => (isNamed(price) ? price : []));
    if (old.length > 0) risen.set(key, { text: String(written[key]), prices: old.map(asWritten) });
  }
  return risen;
}

/** What the prices of a fact cost in another text of it, where only amounts differ. */
function changedAmounts(prices: readonly SavedPrice[], text: unknown): [SavedPrice, string][] {
  const others = pricesOf({ [prices[0]!.factKey]: text ?? null });
  if (others.length !== prices.length) return [];
  return prices.flatMap((price, at) => {
    const { value, phrase } = others[at]!;
    return phrase && value !== price.value ? [[price, phrase.extracted]] : [];
  });
}

/** Without what is only some number there. */
function pricesOf(facts: FactValues): SavedPrice[] {
  return savedPrices(facts).filter(({ isNumber }) => !isNumber);
}

/** What was saved in the words of pages has a part for each price, and work on its page contradicts and corrects that. */
function isInOwnWords([first, next]: readonly SavedPrice[]): boolean {
  return !IN_WORDS_OF_PAGES.test(first!.factKey) || first!.text === next?.text;
}

/** Finds the new price that stands in the words of an old one, for each saved price that backed that and nothing else now. */
function successors({ doubted, said, stood }: Doubts<PagePrice, SavedPrice>, saved: readonly SavedPrice[]) {
  const before = new Map(stood.map((price) => [inItsWords(price), price]));
  const now = new Set(said.map(inItsWords));
  const { still = [], gone = [] } = Object.groupBy(before.values(), (price) =>
    now.has(inItsWords(price)) ? 'still' : 'gone',
  );
  const backing = new Set(still.map((price) => savedFor(price, saved)));
  const goneByWords = Map.groupBy(gone, wordsAround);
  const found = Array.from(doubted.keys()).flatMap((price) => {
    const [old, other] = goneByWords.get(wordsAround(price)) ?? [];
    const fact = old && !other && savedFor(old, saved);
    return fact && !backing.has(fact) ? { price, fact, likeness: likeness(old, fact) } : [];
  });
  return [...Map.groupBy(found, ({ fact }) => fact)].flatMap(([fact, alike]) => {
    // Other things cost as much.
    const meant = alike.find(
      ({ price, likeness }) =>
        likeness > 0 && alike.every((each) => each.price.value === price.value || each.likeness < likeness),
    );
    return meant ? [[fact, meant.price] as const] : [];
  });
}

/** Who writes a text for a page sets other marks: "Follow-up - $95" and "Follow-up: $95". */
function wordsAround(price: PagePrice): string {
  const words = wordingOf(price).replace(writtenAmount(price), '').toLowerCase();
  return words.match(/[\p{L}\d]+/gu)?.join(' ') ?? '';
}

function inItsWords(price: PagePrice): string {
  return `${price.value} ${wordsAround(price)}`;
}

function asWritten({ phrase }: SavedPrice): string {
  return withoutMarks(`${phrase!.before}${phrase!.extracted}${phrase!.behind}`).replace(/^\/ /, '');
}
