import { writtenAmount } from './amounts.ts';
import { contradictedBy, type Judgement, type SavedFact } from './auditor.ts';
import { BUTTON, FIELD, namesOthers, wordsIn } from './price-words.ts';
import type { PagePrice, SavedPrice } from './prices.ts';
import { withoutMarks } from './without-marks.ts';
import { wordSet } from './words.ts';

/**
 * A price as its fact writes prices: "$1950" beside "$1850". With a "$" in it, the other numbers of "cut 40, fade 48" would be
 * none any more.
 */
export function amountFor({ phrase, text }: SavedFact, price: PagePrice): string {
  const written = phrase?.extracted ?? '';
  const amount = /\d{4}/.test(written) ? writtenAmount(price).replaceAll(',', '') : writtenAmount(price);
  const isBare = /^\d/.test(written) && written !== text.trim();
  return isBare ? amount.replaceAll(/(?:A|AUD?\s?)?\$\s?/g, '') : amount;
}

/** What the owner is asked to save for a price: “Full groom: Small dog: $92”. */
export function wordingOf(price: PagePrice, lead: readonly string[] = price.lead): string {
  const names = lead.map((line) =>
    withoutMarks(line.replace(FIELD, '')).replace(/:? (?:is|are|was|costs?|for)$/, ''),
  );
  const words = [...new Set([...names, ownWords(price)])].filter(Boolean).join(': ');
  return words.replaceAll(/(?<=[?!.]):/g, '');
}

export function ownWords(price: PagePrice): string {
  return withoutMarks(`${price.before}${writtenAmount(price)}${price.behind.replaceAll(BUTTON, ' ')}`);
}

/** The same with its page's own heading in front. */
export function wordingBelowHeading(price: PagePrice): string {
  const heading = headingOf(price);
  return wordingOf(price, heading ? [heading, ...price.lead] : price.lead);
}

/** What a page is headed with, if that tells what its prices are for. */
export function headingOf({ headings, cells }: PagePrice): string | undefined {
  return headings.findLast((line) => line !== cells[0] && namesOthers(line) && !headsAnyPrices(line));
}

/** "Menu", "Our services" and "Welcome" head the prices of any firm. */
const OF_ANY_PRICES = wordSet('menu service treatment home welcome');

export function headsAnyPrices(line: string): boolean {
  return wordsIn(line).isSubsetOf(OF_ANY_PRICES);
}

/** The saved prices that are called like one of a page, whatever heading they were saved below. */
export function calledLike(price: PagePrice, saved: readonly SavedPrice[]): SavedPrice[] {
  const heading = headingOf(price);
  const lead = price.lead.filter((line) => line !== heading);
  const words = wordingOf(price, lead).replace(writtenAmount(price), '');
  if (!/\p{L}{2}/u.test(words)) return [];
  return saved.filter((each) => `: ${each.words}`.endsWith(`: ${words}`));
}

/** Of all that the fact says, the owner reads what it says of this price. */
export function contradicted(saved: SavedPrice): Judgement {
  const { phrase } = saved;
  return contradictedBy(
    saved,
    phrase && withoutMarks(`${phrase.before}${writtenAmount(phrase)}${phrase.behind}`),
  );
}
