import { wordsIn } from './price-words.ts';
import type { PagePrice, Price, SavedPrice } from './prices.ts';
import { areOfOtherSize } from './sizes.ts';
import { placesAmong } from './suburb-names.ts';
import { wordSet } from './words.ts';

/** What agents call the parts of a page that they hand in: "Meta description: Check-ups from $75". */
const PARTS = wordSet('doctype html meta og page range seo tag');

/** Whether a page has a price already, wherever it is said again: what its words name there has that amount, and no other. */
export function isSaidAgain(price: PagePrice, others: readonly PagePrice[]): boolean {
  const own = ownWords(price);
  const hasAmount = ({ value }: Price) => value === price.value;
  // "Prices from $75" is right if anything costs that.
  if (own.size === 0 && price.sizes.size === 0)
    return others.some((each) => hasAmount(each) && isComparable(price, each));
  const meant = meantBy(price, own, others);
  return meant.length > 0 && meant.every(hasAmount);
}

/** The fact that has another amount for what a price is called, and for nothing else. */
export function correctionOf(price: PagePrice, saved: readonly SavedPrice[]): SavedPrice | undefined {
  const own = ownWords(price);
  const around = wordsAround(price);
  const isForAsLong = ({ sizes }: Price) => sizes.has('per') === price.sizes.has('per');
  const facts = saved.filter((each) => !each.isGuess && isForAsLong(each) && each.name.isSubsetOf(around));
  const meant = own.size === 0 ? [] : meantBy(price, own, facts);
  return meant.every(({ value }) => value !== price.value) ? meant[0] : undefined;
}

/** Those that have all of a price's own words in their name, and most of what stands around it. */
function meantBy<Other extends Price>(
  price: PagePrice,
  own: ReadonlySet<string>,
  others: readonly Other[],
): Other[] {
  const around = wordsAround(price);
  const inCommon = ({ name }: Price) => name.intersection(around).size;
  const named = others.filter((each) => isComparable(price, each) && own.isSubsetOf(each.name));
  const most = named.reduce((count, each) => Math.max(count, inCommon(each)), 0);
  return named.filter((each) => inCommon(each) === most);
}

function isComparable({ sort, sizes }: Price, other: Price): boolean {
  return sort === other.sort && !areOfOtherSize(sizes, other.sizes);
}

/** The words of its sentence or, where that has none, of its name. Where a job is done tells nothing of it. */
function ownWords({ before, behind, calledBy, name }: PagePrice): ReadonlySet<string> {
  const sentence = `${before}$${behind}`;
  const places = wordsIn(placesAmong([...calledBy, sentence].join('\n')).join(' '));
  const [said, called] = [wordsIn(sentence), name].map((words) => words.difference(places).difference(PARTS));
  return said!.size > 0 ? said! : called!;
}

function wordsAround({ names, name }: PagePrice): ReadonlySet<string> {
  return names.reduce((all, each) => all.union(each), name);
}
