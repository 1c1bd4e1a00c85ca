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
  const amounts = new Map<SavedPrice, string>();
  for (const [key, prices] of byKey) {
    const now = inOtherText(prices, corrected[key]);
    for (const [at, price] of prices.entries())
      if (now && now[at]!.value !== price.value) amounts.set(price, now[at]!.phrase?.extracted ?? '');
  }
  const asTheyWere = saved.filter(
    (price) =>
      !amounts.has(price) && (!process.env.VAR?.includes('S') || isInOwnWords(byKey.get(price.factKey)!)),
  );
  for (const [price, risen] of risenPrices(doubts, asTheyWere)) amounts.set(price, amountFor(price, risen));
  const risen = new Map<string, RisenFact>();
  for (const [key, prices] of byKey) {
    if (!isInOwnWords(prices) || !prices.some((price) => amounts.has(price))) continue;
    let text = inOtherText(prices, asked[key]) ? asked[key] : facts[key];
    for (const [at, price] of prices.entries()) {
      const place = amounts.has(price) && inOtherText(prices, text)?.[at];
      const [answer] = place ? correction(place, amounts.get(price)!, { [key]: text }) : [];
      text = answer?.[1] ?? text;
    }
    const now = inOtherText(prices, text);
    // Where the work contradicts it, what another order asks for may be wrong as well, so that is named too.
    const isNamed = (price: SavedPrice) => amounts.has(price) || corrected[key] !== facts[key];
    const changed = prices.filter((price, at) => now && now[at]!.value !== price.value && isNamed(price));
    if (changed.length > 0) risen.set(key, { text: String(text), prices: changed.map(asWritten) });
  }
  return risen;
}

/** The prices of a fact as another text of it has them, if only amounts differ there. */
function inOtherText(prices: readonly SavedPrice[], text: unknown): SavedPrice[] | undefined {
  const others = pricesOf({ [prices[0]!.factKey]: text ?? null });
  return others.length === prices.length ? others : undefined;
}

/** Without what is only some number there. */
function pricesOf(facts: FactValues): SavedPrice[] {
  return savedPrices(facts).filter(({ isNumber }) => !isNumber);
}

/** Each page that has a price in the words of a fact corrects that by itself. */
function isInOwnWords([first, next]: readonly SavedPrice[]): boolean {
  return !IN_WORDS_OF_PAGES.test(first!.factKey) || first!.text === next?.text;
}

/** The saved prices that back what a work's new prices have taken the place of. */
function risenPrices({ doubted, said, stood }: Doubts<PagePrice, SavedPrice>, saved: readonly SavedPrice[]) {
  const before = byWords(stood);
  const now = byWords(said);
  const stands = (price: PagePrice) => before.get(wordsAround(price))?.has(price.value);
  const still = new Set(said.filter(stands).map((price) => savedFor(price, saved)));
  const found = Array.from(doubted.keys()).flatMap((price) => {
    const words = wordsAround(price);
    const gone = [...(before.get(words)?.values() ?? [])].filter(({ value }) => !now.get(words)!.has(value));
    const [old] = gone;
    const fact = gone.length === 1 && savedFor(old!, saved);
    return fact && !still.has(fact) ? { price, fact, likeness: likeness(old!, fact) } : [];
  });
  // Other things cost as much.
  return Map.groupBy(found, ({ fact }) => fact)
    .entries()
    .flatMap(([fact, alike]) => {
      const [best, next] = alike.toSorted((one, other) => other.likeness - one.likeness);
      const isMeant = best!.likeness > (next?.price.value === best!.price.value ? 0 : (next?.likeness ?? 0));
      return isMeant ? [[fact, best!.price] as const] : [];
    });
}

function byWords(prices: readonly PagePrice[]): Map<string, Map<string, PagePrice>> {
  const found = new Map<string, Map<string, PagePrice>>();
  for (const price of prices)
    found.getOrInsertComputed(wordsAround(price), () => new Map()).set(price.value, price);
  return found;
}

function wordsAround(price: PagePrice): string {
  // Who writes a text for a page sets other marks: "Follow-up - $95" and "Follow-up: $95".
  return (
    wordingOf(price)
      .replace(writtenAmount(price), '')
      .toLowerCase()
      .match(/[\p{L}\d]+/gu)
      ?.join(' ') ?? ''
  );
}

function asWritten({ phrase }: SavedPrice): string {
  return withoutMarks(`${phrase!.before}${phrase!.extracted}${phrase!.behind}`).replace(/^\/ /, '');
}
