import type { FactValues } from '../../facts-for-claims.ts';
import { writtenAmount } from './amounts.ts';
import type { Doubts } from './ask-for-facts.ts';
import { correction } from './correction.ts';
import { IN_WORDS_OF_PAGES } from './fact-texts.ts';
import { savedFor } from './price-auditor.ts';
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
  const saved = savedPrices(facts);
  const byKey = Map.groupBy(saved, ({ factKey }) => factKey);
  const amounts = new Map<SavedPrice, string>();
  for (const [key, prices] of byKey) {
    const now = inOtherText(prices, corrected[key]);
    for (const [at, price] of prices.entries())
      if (now && now[at]!.value !== price.value) amounts.set(price, now[at]!.phrase?.extracted ?? '');
  }
  const asTheyWere = saved.filter((price) => !amounts.has(price));
  for (const [price, risen] of risenPrices(doubts, asTheyWere)) amounts.set(price, amountFor(price, risen));
  const risen = new Map<string, RisenFact>();
  for (const [key, prices] of byKey) {
    if (!isInOwnWords(prices)) continue;
    let text = inOtherText(prices, asked[key]) ? asked[key] : facts[key];
    const changed = prices.filter((price, at) => {
      const place = amounts.has(price) && inOtherText(prices, text)?.[at];
      const [answer] = place ? correction(place, amounts.get(price)!, { [key]: text }) : [];
      text = answer?.[1] ?? text;
      return answer !== undefined;
    });
    if (changed.length > 0) risen.set(key, { text: String(text), prices: changed.map(asWritten) });
  }
  return risen;
}

/** The prices of a fact as another text of it has them, if only amounts differ there. */
function inOtherText(prices: readonly SavedPrice[], text: unknown): SavedPrice[] | undefined {
  const others = savedPrices({ [prices[0]!.factKey]: text ?? null });
  return others.length === prices.length ? others : undefined;
}

/** Each page that has a price in the words of a fact corrects that by itself. */
function isInOwnWords([first, next]: readonly SavedPrice[]): boolean {
  return !IN_WORDS_OF_PAGES.test(first!.factKey) || first!.text === next?.text;
}

/** The saved prices that back what a work's new prices have taken the place of. */
function risenPrices({ doubted, said, stood }: Doubts<PagePrice, SavedPrice>, saved: readonly SavedPrice[]) {
  const before = Map.groupBy(stood, wordsAround);
  const now = Map.groupBy(said, wordsAround);
  const isIn = (prices: readonly PagePrice[] = [], { value }: PagePrice) =>
    prices.some((each) => each.value === value);
  const still = said.filter((price) => isIn(before.get(wordsAround(price)), price));
  const found = Array.from(doubted.keys()).flatMap((price) => {
    const words = wordsAround(price);
    const [old, ...others] = (before.get(words) ?? []).filter((each) => !isIn(now.get(words), each));
    if (!old || !others.every((each) => isIn([old], each))) return [];
    const fact = savedFor(old, saved);
    if (!fact || still.some((each) => isIn([old], each) && savedFor(each, saved) === fact)) return [];
    return { price, fact, isNamed: old.names.some((terms) => !terms.isDisjointFrom(fact.terms)) };
  });
  // "Cut 40" is the "Haircut $40" of a page that "fade 48" beside it is of.
  const named = new Set(found.flatMap(({ fact, isNamed }) => (isNamed ? fact.factKey : [])));
  return new Map(found.flatMap(({ price, fact }) => (named.has(fact.factKey) ? [[fact, price]] : [])));
}

function wordsAround(price: PagePrice): string {
  return wordingOf(price).replace(writtenAmount(price), '');
}

function asWritten({ phrase }: SavedPrice): string {
  return withoutMarks(`${phrase!.before}${phrase!.extracted}${phrase!.behind}`);
}
