import { wordsIn } from './price-words.ts';
import type { PagePrice, Price, SavedPrice } from './prices.ts';
import { areOfOtherSize } from './sizes.ts';
import { placesAmong } from './suburb-names.ts';
import { wordSet } from './words.ts';

type Words = ReadonlySet<string>;

/** What agents call the parts of a page that they hand in: "Meta description: Check-ups from $75". */
const PARTS = wordSet('doctype h1 h2 html meta og page range seo tag');
/** No two things cost as much: it is what an insurance covers. */
const LEAST_COVER = 1_000_000;

/** Whether a page says a price already: what the price's own words name there has that amount, and no other. */
export function isSaidAgain(price: PagePrice, others: readonly PagePrice[]): boolean {
  const own = ownWords(price);
  const hasAmount = ({ value }: Price) => value === price.value;
  // "Prices from $75" is right if anything costs that.
  const isOfAny = own.size === 0 && price.sizes.size === 0;
  if (isOfAny || Number(price.value) >= LEAST_COVER) return others.some(hasAmount);
  const named = meantBy(price, own, others, ({ name }) => name);
  const meant = named.length > 0 ? named : meantBy(price, own, others, wordsAround);
  return meant.length > 0 && meant.every(hasAmount);
}

/** The fact that has another amount for what a price is called. */
export function correctionOf(price: PagePrice, saved: readonly SavedPrice[]): SavedPrice | undefined {
  const own = ownWords(price);
  if (own.size === 0) return undefined;
  const around = wordsAround(price);
  const isForAsLong = ({ sizes }: Price) => sizes.has('per') === price.sizes.has('per');
  const facts = saved.filter((each) => !each.isGuess && isForAsLong(each) && each.name.isSubsetOf(around));
  const meant = meantBy(price, own, facts, ({ name }) => name);
  return meant.every(({ value }) => value !== price.value) ? meant[0] : undefined;
}

/** Those whose words have all of a price's own, and most of what stands around it. */
function meantBy<Other extends Price>(
  price: PagePrice,
  own: Words,
  others: readonly Other[],
  wordsOf: (other: Other) => Words,
): Other[] {
  const around = wordsAround(price);
  let most = 0;
  let meant: Other[] = [];
  for (const other of others) {
    const words = wordsOf(other);
    const isOfOther = other.sort !== price.sort || areOfOtherSize(price.sizes, other.sizes);
    if (isOfOther || !own.isSubsetOf(words)) continue;
    const inCommon = words.intersection(around).size;
    if (inCommon > most) meant = [];
    if (inCommon >= most) meant.push(other);
    most = Math.max(inCommon, most);
  }
  return meant;
}

/** The words of its sentence or, where that has none, of its name. Where a job is done tells nothing of it. */
function ownWords({ before, behind, calledBy, name }: PagePrice): Words {
  const sentence = `${before}$${behind}`;
  const places = wordsIn(placesAmong([...calledBy, sentence].join('\n')).join(' '));
  const telling = (words: Words) => words.difference(places).difference(PARTS);
  const said = telling(wordsIn(sentence));
  return said.size > 0 ? said : telling(name);
}

function wordsAround({ names, name }: PagePrice): Words {
  return names.reduce((all, each) => all.union(each), name);
}
