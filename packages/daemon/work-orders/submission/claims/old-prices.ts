import type { Judgement } from './auditor.ts';
import { contradicted } from './price-wording.ts';
import { wordsIn } from './price-words.ts';
import type { PagePrice, Price, SavedPrice } from './prices.ts';
import { areOfOtherSize } from './sizes.ts';

/** No two things cost as much: it is what an insurance covers. */
const LEAST_COVER = 1_000_000;

/** Whether a page says a price already: what has all of its own words there, and most of those around it, costs as much. */
export function isSaidAgain(price: PagePrice, stood: readonly PagePrice[]): boolean {
  const hasAmount = ({ value }: Price) => value === price.value;
  const own = ownWords(price);
  // "Prices from $75" is right if anything costs that.
  const isOfAny = own.size === 0 && price.sizes.size === 0;
  if (isOfAny || Number(price.value) >= LEAST_COVER) return stood.some(hasAmount);
  const around = wordsAround(price);
  const alike = stood.filter((each) => own.isSubsetOf(wordsAround(each)) && !isOfOther(price, each));
  const byLikeness = Map.groupBy(alike, (each) => wordsAround(each).intersection(around).size);
  const nearest = byLikeness.get(Math.max(...byLikeness.keys())) ?? [];
  // "Massage from $70" is right if none costs less.
  const isLeast = /\bfrom\W*$/i.test(price.before);
  const costsMore = ({ value }: Price) => isLeast && Number.parseFloat(value) > Number(price.value);
  return nearest.some(hasAmount) && nearest.every((each) => hasAmount(each) || costsMore(each));
}

/**
 * Holds a price that stands already against what was saved since. The fact that corrects it has an amount that stands
 * nowhere, before or now, and fits nothing else as well: "Crown" says nothing of the lengthening of one.
 */
export function judgeOld(
  price: PagePrice,
  saved: readonly SavedPrice[],
  beforeAndNow: readonly PagePrice[],
): Judgement | undefined {
  const around = wordsAround(price);
  const correction = saved.find((fact) => {
    const { isGuess, name, value } = fact;
    if (isGuess || name.size === 0 || !name.isSubsetOf(around) || isOfOther(price, fact)) return false;
    const fitsAsWell = (words: ReadonlySet<string>) => name.isSubsetOf(words) && words.size <= around.size;
    return beforeAndNow.every(
      (each) => each.value !== value && (each.value === price.value || !fitsAsWell(wordsAround(each))),
    );
  });
  return correction && contradicted(correction);
}

function isOfOther({ sort, sizes }: Price, other: Price): boolean {
  return other.sort !== sort || areOfOtherSize(sizes, other.sizes);
}

/** The words of its sentence or, where that has none, of its name. */
function ownWords({ before, behind, name }: PagePrice): ReadonlySet<string> {
  const said = wordsIn(`${before}$${behind}`);
  return said.size > 0 ? said : name;
}

/** Each price of a text is held against all that stand on its pages, which can be thousands. */
const wordsOf = new WeakMap<PagePrice, ReadonlySet<string>>();

function wordsAround(price: PagePrice): ReadonlySet<string> {
  return wordsOf.getOrInsertComputed(price, ({ names, name }) =>
    names.reduce((all, each) => all.union(each), name),
  );
}
