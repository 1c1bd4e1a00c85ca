import { writtenAmount } from './amounts.ts';
import { type Auditor, backedBy, doubtedDespite, type Judgement } from './auditor.ts';
import { isSaidAgain, judgeOld } from './old-prices.ts';
import {
  calledLike,
  contradicted,
  headingOf,
  headsAnyPrices,
  ownWords,
  wordingBelowHeading,
  wordingOf,
} from './price-wording.ts';
import { GENERAL, namesOthers, termsIn, wordsIn } from './price-words.ts';
import { type PagePrice, type Price, pricesOn, type SavedPrice, savedPrices, WHICH_ONE } from './prices.ts';
import { areOfOtherSize } from './sizes.ts';

type Terms = ReadonlySet<string>;

export const PRICE_AUDITOR: Auditor<PagePrice, SavedPrice> = {
  category: 'price',
  factKey: 'prices',
  savedIn: savedPrices,
  claimsIn: pricesOn,
  judge: judgePrice,
  wordings: (price) => [wordingOf(price)],
  subject({ name, behind, sizes, sort }) {
    const counted = Array.from(sizes, ([unit, counts]) => `${unit} ${[...counts]}`);
    return [...name.union(wordsIn(behind)), ...counted, sort].sort().join(' ');
  },
  mayBeReworded,
  speaksOf(price, { terms }) {
    const said = termsSaid(price);
    return terms.keys().some((term) => said.has(term));
  },
  isSaidAgain,
  judgeOld,
};

/** A word that stands in the next name farther off tells so much of what one in the nearest does. */
const FARTHER = 0.4;
/** What it tells for a fact that all of its name is said, and against it that some of it isn't, as people use their own words. */
const NAME = 0.3;
/** By so much another fact has to be named better before a price is refused. */
const CLEARLY = 0.5;
/** So much is enough where a price has just the other fact's name: what is only called "Groom" is hardly the full groom. */
const RATHER = 0.4;

/**
 * A price whose amount is saved is right, unless the words around it clearly name another saved price, or the page has the
 * amount elsewhere under the name of its fact.
 */
function judgePrice(price: PagePrice, all: readonly SavedPrice[]): Judgement {
  const own = ownPrice(price, all);
  if (own) return own.value === price.value ? backedBy(own.factKey) : contradicted(own);
  const [low, high] = price.value.split('-');
  if (Number(low) < Number(high)) {
    // "We clean gutters and roofs for $180 to $420" is right if both prices are.
    const first = judgePrice({ ...price, value: low! }, all);
    return first.status === 'verified' ? judgePrice({ ...price, value: high! }, all) : first;
  }
  // The owner was asked to save these words for it.
  const words = wordingOf(price);
  const asked = all.find(({ text }) => text === words);
  if (asked) return backedBy(asked.factKey);
  const saved = withoutOtherPages(price, all);
  const said = termsSaid(price);
  const facts = saved.filter(({ sort, sizes }) => sort === price.sort && !areOfOtherSize(price.sizes, sizes));
  // Who paints bedrooms for "$450 to $650" paints them from $450.
  const hasAmount = ({ value }: SavedPrice) => [value, ...value.split('-')].includes(price.value);
  const [fact] = facts.filter(hasAmount).sort((one, other) => leadOf(other, one, said));
  const called = termsCalled(price);
  const others = facts.filter((each) => {
    if (hasAmount(each) || each.isNumber) return false;
    const isCalledThat = each.name.symmetricDifference(called).size === 0;
    return !fact || leadOf(each, fact, said) >= (isCalledThat ? RATHER : CLEARLY);
  });
  if (fact && others.length === 0 && !belongsElsewhere(price, fact, said)) return backedBy(fact.factKey);
  // Where two fit as well, either may have changed, and the wrong one would be corrected.
  const surest = (alike: readonly SavedPrice[]) =>
    alike.find((one) => alike.every((each) => each.value === one.value || leadOf(one, each, said) > 0));
  const inItsWords = others.filter((other) => hasWordsOf(price, other));
  const alike = [...inItsWords, ...others.filter((other) => contradicts(price, other))];
  const meant = surest(alike) ?? surest(inItsWords);
  return meant ? contradicted(meant) : doubtedDespite(fact);
}

/** The saved price that costs as much as one of a page, and is named better than all others that do. */
export function savedFor(price: PagePrice, saved: readonly SavedPrice[]): SavedPrice | undefined {
  const said = termsSaid(price);
  const alike = saved.filter(
    ({ value, sort, sizes, isNumber }) =>
      !isNumber && value === price.value && sort === price.sort && !areOfOtherSize(price.sizes, sizes),
  );
  return alike.find((one) => alike.every((each) => each === one || leadOf(one, each, said) > 0));
}

/** How much of a saved price a page's words say. "Haircut" says "cut", too. */
export function likeness(price: PagePrice, { terms }: SavedPrice): number {
  const said = termsSaid(price);
  const weightOf = (term: string) =>
    said.get(term) ?? (term.length > 2 ? said.entries().find(([each]) => each.endsWith(term))?.[1] : 0) ?? 0;
  const telling = [...terms].filter(([, weight]) => weight === 1);
  return (telling.length > 0 ? telling : [...terms]).reduce((sum, [term]) => sum + weightOf(term), 0);
}

/**
 * Where several pages have prices in the same words, one was saved with its page's heading, or with that of its part of the
 * page, and holds there alone.
 */
function ownPrice(price: PagePrice, saved: readonly SavedPrice[]): SavedPrice | undefined {
  const isNamedAbove = price.lead.length > 0 && !price.lead.some(headsAnyPrices);
  const wordings = [headingOf(price) && wordingBelowHeading(price), isNamedAbove && wordingOf(price)];
  for (const wording of wordings) {
    if (!wording) continue;
    const words = wording.replace(writtenAmount(price), '');
    const own = saved.filter((each) => each.words === words);
    if (own.length > 0) return own.find(({ value }) => value === price.value) ?? own[0];
  }
  return undefined;
}

/** What costs as much on another page says nothing of this one where several prices are called alike. */
function withoutOtherPages(price: PagePrice, saved: readonly SavedPrice[]): readonly SavedPrice[] {
  const alike = calledLike(price, saved);
  if (alike.every(({ value }) => value === alike[0]!.value)) return saved;
  const above = termsIn([...price.headings, wordingOf(price)].join('\n'));
  return saved.filter((each) => !alike.includes(each) || termsIn(each.words).isSubsetOf(above));
}

/** "We also do piano tuning for $390" turns away from what the page is about. */
const TURNS_AWAY = /\b(?:also|another|as well|too)\b/i;

/** What is said of a price, with how much it tells by where it stands. */
function termsSaid({ before, names, isFurther }: PagePrice): ReadonlyMap<string, number> {
  const said = new Map<string, number>();
  let weight = 1;
  for (const name of TURNS_AWAY.test(before) ? names.slice(0, 1) : names) {
    // What says nothing new pushes no heading farther off. But the name of the last price in the sentence is far.
    if (!isFurther && name.isSubsetOf(said)) continue;
    for (const term of name) if (!said.has(term)) said.set(term, weight);
    // The nearest name is the first that says something.
    if (said.size > 0) weight *= FARTHER;
  }
  return said;
}

/** By how much one fact is named better than another: only what one has and the other lacks tells them apart. */
function leadOf(one: SavedPrice, other: SavedPrice, said: ReadonlyMap<string, number>): number {
  return toldOf(one, other, said) - toldOf(other, one, said);
}

function toldOf({ terms, name }: SavedPrice, other: SavedPrice, said: ReadonlyMap<string, number>): number {
  let [told, unsaid, isApart] = [0, 0, false];
  for (const [term, weight] of terms) {
    if (other.terms.has(term)) continue;
    isApart = true;
    if (said.has(term)) told += weight * said.get(term)!;
    else if (name.has(term)) unsaid = Math.max(unsaid, weight);
  }
  // "Call-out" has nothing that "after-hours call-out" lacks.
  if (!isApart) return name.size > 0 && name.isSubsetOf(said) ? NAME : 0;
  return told - unsaid * NAME;
}

/** Whether the page has the amount under the name of its fact, and here under another one. */
function belongsElsewhere(
  { namesOfAmount }: PagePrice,
  { name }: SavedPrice,
  said: ReadonlyMap<string, number>,
): boolean {
  const shared = [...name].filter((word) => said.has(word));
  return shared.length * 2 < name.size && namesOfAmount.values().some((each) => name.isSubsetOf(each));
}

/** "Some charge a call-out fee of $200" may well be true, "with the oven that makes $380" tells a sum, and "$50 more" a part. */
const NOT_ITS_OWN =
  /\b(?:average|elsewhere|many|most|normal|others?|some|their|them|they|typical|usual|so|altogether|comes? to|makes?|together|total|adds?|additional|another|extra)\b.*\$|\$ ?(?:\+|(?:add[ -]?on|each extra|extra|more|on top|surcharge)\b)/i;

/** It is called what the fact is, if need be together with the headings above, and nothing besides. */
function contradicts(price: PagePrice, fact: SavedPrice): boolean {
  const { before, behind, calledBy, lead, headings, names } = price;
  const [own, entry] = names as [own: Terms, entry: Terms];
  const nearest = calledBy.length === 0 ? own : own.union(entry);
  let unsaid = fact.name.difference(nearest.union(termsIn(behind)));
  for (const heading of [...lead.toReversed(), ...headings.filter(namesOthers)].map(termsIn)) {
    // "Adult" below "Sunset tour" is none of "Kayak tours: Adult", also where both stand below "Kayak tours".
    if (!heading.isSubsetOf(fact.terms) && !unsaid.isSubsetOf(heading)) break;
    unsaid = unsaid.difference(heading);
  }
  // In "Wash: $45 or $60", the second price isn't the first one changed.
  const isThat = nearest.size > 0 && unsaid.size === 0;
  const isNoMore = termsCalled(price).isSubsetOf(fact.terms);
  return isThat && isNoMore && !fact.isGuess && !NOT_ITS_OWN.test(`${before}$${behind}`);
}

/** "Selling: $980 + GST" is the saved "Selling: $890 + GST" with another amount. */
function hasWordsOf(price: PagePrice, { name, words, phrase }: SavedPrice): boolean {
  const amount = writtenAmount(price);
  const own = ownWords(price);
  // "Full groom: $98 small" is the saved "$92 small", which only says which one.
  const isOfAny = name.size > 0 && name.isSubsetOf(WHICH_ONE.intersection(termsIn(own)));
  if (isOfAny && own.endsWith(`: ${phrase?.before}${amount}${phrase?.behind}`)) return true;
  return words !== '' && [wordingOf(price), own].some((each) => each.replace(amount, '') === words);
}

/** What a price is called, with what its own words say besides: "$150 on weekends". */
function termsCalled({ behind, name, names }: PagePrice): Terms {
  return name.union(names[0]!).union(wordsIn(behind));
}

/** Whether a price that is gone may be another one in new words: a repair of taps is none of a roof. */
function mayBeReworded(gone: Price, { name, sort, sizes }: Price): boolean {
  const isForAsLong = gone.sizes.has('per') === sizes.has('per');
  if (gone.sort !== sort || !isForAsLong || areOfOtherSize(sizes, gone.sizes)) return false;
  const [its, others] = [gone.name.difference(GENERAL), name.difference(GENERAL)];
  return its.size > 0 && others.size > 0
    ? !its.isDisjointFrom(others)
    : name.size === 0 || !gone.name.isDisjointFrom(name);
}
