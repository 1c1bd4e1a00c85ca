import { type Auditor, backedBy, contradictedBy, doubted, type Judgement } from './auditor.ts';
import { withoutMarks } from './fact-to-save.ts';
import { areOfOneSort, BUTTON, GENERAL, mayMean, wordsIn } from './price-words.ts';
import { type Price, pricesOn, type SavedPrice, savedPrices } from './prices.ts';
import { type Sizes, sizesIn } from './sizes.ts';

export const PRICE_AUDITOR: Auditor<Price, SavedPrice> = {
  category: 'price',
  factKeys: ['prices', 'callout_fee'],
  savedIn: savedPrices,
  claimsIn: pricesOn,
  judge: judgePrice,
  wordings({ extracted, start, end, value, label, before, behind }) {
    const name = withoutMarks(label).replace(/ (?:is|are|costs?|for)$/, '');
    // In data, prices have no sign.
    return [extracted.slice(0, end - start), `$${value}`].map((amount) => {
      const own = withoutMarks(`${before}${amount}${behind.replaceAll(BUTTON, ' ')}`);
      return name ? `${name}${/[?!.]$/.test(name) ? '' : ':'} ${own}` : own;
    });
  },
  subject: ({ words, sizes, per, sort }) =>
    [...words, ...Array.from(sizes, ([unit, counts]) => `${unit} ${[...counts]}`), per, sort]
      .sort()
      .join(' '),
  mayBeReworded,
};

/** How well a fact speaks of a price. */
interface Fit {
  fact: SavedPrice;
  /** The words that both have, and what they weigh. */
  shared: ReadonlySet<string>;
  weight: number;
  /** Both tell the same size, or are for as long. */
  isOfSize: boolean;
  /** All of the fact's name is said. */
  isWhole: boolean;
}

/**
 * Whether the facts back a price: whether one has its amount, and no other saved price is named better. It may be called
 * something else than the fact, as people use their own words, as long as no other price of the page is named more like it. In
 * a list, some of these words have to be the fact's.
 */
function judgePrice(price: Price, saved: readonly SavedPrice[]): Judgement {
  const ends = price.value.split('-');
  if (Number(ends[0]) < Number(ends[1]) && !saved.some((fact) => isSame(price, fact))) {
    // "Prices from $180 to $420" is right if both are.
    const [low, high] = ends.map((value) => judgePrice({ ...price, value }, saved));
    return low!.status === 'verified' ? high! : low!;
  }
  const told = price.around.join(' ');
  const around = wordsIn(`${price.question} ${told}`);
  // "30 minutes" may stand in a line of its own. A number alone can be anything.
  const toldSizes = new Map([...sizesIn(told)].filter(([unit]) => unit !== ''));
  const nearSizes = price.nearSizes.size > 0 ? price.nearSizes : toldSizes;
  const fits = fitsOf({ ...price, nearSizes }, around, saved);
  const isFrom = /\bfrom\b[^$]*$/i.test(price.before);
  const best = (some: readonly Fit[]) =>
    some.reduce<Fit | undefined>(
      (found, each) => (!found || isBetter(each, found, isFrom) ? each : found),
      undefined,
    );
  const same = best(fits.filter(({ fact }) => isSame(price, fact)));
  // A word, a size or its whole name has to speak of it.
  const others = fits.filter((fit) => fit.isOfSize || fit.isWhole || !fit.shared.isSubsetOf(GENERAL));
  const other = best(others.filter(({ fact }) => !isSame(price, fact) && fact.isExtra === price.isExtra));
  const isOther = other && (!same || isBetter(other, same, isFrom));
  const isTold = price.isInSentence || price.question !== '';
  const isLikely = same && (isTold || isLike(price, same)) && !isTaken(price, same.fact);
  if (same && !isOther && (isLikely || isNamed(price, around, same))) return backedBy(same.fact.factKey);
  if (isOther && contradicts(price, around, other.fact)) return contradictedBy(other.fact);
  return doubted(
    same
      ? `The number is that of the verified fact “${same.fact.factKey}”, which may speak of something else.`
      : '',
  );
}

/**
 * How much a word tells, where one that only one fact uses tells 1. These are in proportion: a word that others stand between
 * tells half. One for any work alone decides nothing, and less does one of the fact's name that isn't said, as people may say
 * it otherwise.
 */
const FARTHER = 0.5;
const LITTLE = 0.25;
const UNSAID = 0.2;

/** The facts that may speak of a price: those of its sort and size. */
function fitsOf(price: Price, around: ReadonlySet<string>, saved: readonly SavedPrice[]): Fit[] {
  const weights = weightsIn(saved);
  // "Taps fixed for $89, no call-out fee" isn't what the call-out costs.
  const besides = wordsIn(/\b(?:free|incl\w*|no|plus|without)\b.*/i.exec(price.behind)?.[0] ?? '');
  const said = price.words.union(around);
  return saved
    .filter((fact) => fact.sort === price.sort && !areOfOtherSize(price, fact))
    .filter(({ name }) => name.size === 0 || !name.isSubsetOf(besides))
    .map((fact) => {
      const shared = fact.words.intersection(said);
      const isOfSize = (price.per !== '' && price.per === fact.per) || areOfSize(price, fact);
      let weight = Number(isOfSize);
      for (const word of shared) weight += weights.get(word)! * (price.name.has(word) ? 1 : FARTHER);
      for (const word of fact.name) if (!shared.has(word)) weight -= weights.get(word)! * UNSAID;
      // "Driving lesson: $650" leaves out that ten cost that.
      const isWhole =
        fact.name.isSubsetOf(shared) &&
        [...fact.nameSizes.keys()].every((unit) => price.sizes.has(unit)) &&
        (fact.per === '' || fact.per === price.per);
      return { fact, shared, weight, isOfSize, isWhole };
    });
}

const weightsBySaved = new WeakMap<readonly SavedPrice[], Map<string, number>>();

/** A word tells more the fewer facts use it. Every price asks for that again. */
function weightsIn(saved: readonly SavedPrice[]): Map<string, number> {
  return weightsBySaved.getOrInsertComputed(saved, () => {
    const keys = new Map<string, Set<string>>();
    for (const { factKey, words, name } of saved)
      for (const word of words.union(name)) keys.getOrInsertComputed(word, () => new Set()).add(factKey);
    return new Map(Array.from(keys, ([word, { size }]) => [word, (GENERAL.has(word) ? LITTLE : 1) / size]));
  });
}

function isBetter(one: Fit, other: Fit, isFrom: boolean): boolean {
  if (Math.abs(one.weight - other.weight) > LITTLE) return one.weight > other.weight;
  if (!isFrom) return one.isWhole && !other.isWhole;
  // "From" speaks of the cheapest that has these words, and else they are all of one name.
  const haveSame = one.shared.symmetricDifference(other.shared).size === 0;
  return (
    haveSame &&
    (one.isWhole || !other.isWhole) &&
    Number.parseFloat(one.fact.value) < Number.parseFloat(other.fact.value)
  );
}

/** Who paints bedrooms for "$450 to $650" paints them from $450. */
function isSame({ value }: Price, fact: SavedPrice): boolean {
  if (value === fact.value) return true;
  const stated = fact.value.split('-');
  const places = value.split('-').map((end) => stated.indexOf(end));
  return places.every((place, at) => place >= 0 && place >= (places[at - 1] ?? 0));
}

function areOfOtherSize({ nearSizes, per }: Price, fact: SavedPrice): boolean {
  if (per !== '' && fact.per !== '' && per !== fact.per) return true;
  return nearSizes.entries().some(([unit, counts]) => {
    const its = countsOf(fact.nearSizes, unit);
    if (its) return counts.isDisjointFrom(its);
    // "Ten lessons for $70", where that is the price of one.
    return (
      !countsOf(fact.sizes, unit) &&
      fact.words.has(unit) &&
      !counts.has(1) &&
      !fact.sizes.values().some((its) => its.isSupersetOf(counts))
    );
  });
}

function areOfSize({ sizes }: Pick<Price, 'sizes'>, fact: SavedPrice): boolean {
  const all = () => new Set([...fact.sizes.values()].flatMap((counts) => [...counts]));
  return sizes
    .entries()
    .some(([unit, counts]) => (unit === '' ? all() : countsOf(fact.sizes, unit))?.isSupersetOf(counts));
}

/** A number such as that in "lesson_30" is one of minutes. */
function countsOf(sizes: Sizes, unit: string): ReadonlySet<number> | undefined {
  return sizes.get(unit) ?? (unit === 'minute' ? sizes.get('') : undefined);
}

/** Whether a price has the name of the fact. What surrounds it has to tell more of "Standard" and "30 minutes". */
function isNamed(price: Price, around: ReadonlySet<string>, { fact, isOfSize }: Fit): boolean {
  // "Call-out $89, then $120 per hour" has the hourly rate behind it.
  if (price.isFurther && price.per !== '' && price.per === fact.per && fact.name.size === 0) return true;
  if (!mayMean(price.words, fact)) return false;
  return !price.words.isSubsetOf(GENERAL) || isOfSize || fact.name.difference(GENERAL).isSubsetOf(around);
}

/** Whether the words beside a price share some with the fact, or it tells the same size. */
function isLike(price: Price, { fact }: Fit): boolean {
  const isKnown = !price.name.difference(GENERAL).isDisjointFrom(fact.words) || areOfSize(price, fact);
  return isKnown && areOfOneSort(price.words, fact.words);
}

/** Whoever puts a saved price on something else mostly has it on the right thing too, which is named more like the fact. */
function isTaken(price: Price, fact: SavedPrice): boolean {
  const inCommon = ({ words }: Price) => words.intersection(fact.words).size;
  const own = inCommon(price);
  return price.same.some((other) => {
    const more = inCommon(other) - own;
    // "Crown lengthening" for the price of a crown
    return more > 0 || (more === 0 && !price.isInSentence && other.words.size < price.words.size);
  });
}

/** "Some charge a call-out fee of $200" may well be true. */
const OF_OTHERS = /\b(?:average|elsewhere|many|most|normal|others?|some|their|them|they|typical|usual)\b/i;

/** "With the oven that makes $380" tells a sum. */
const SUM = /\b(?:so|altogether|comes? to|makes?|together|total)\b/i;

/** It takes the name of the fact, and nothing besides. */
function contradicts(
  { before, label, question, isFurther, words, sizes }: Price,
  around: ReadonlySet<string>,
  { name, sizes: its, isGuess }: SavedPrice,
): boolean {
  // "Call-out $89, then $120 per hour" speaks of something else the second time.
  if (isFurther && label) return false;
  const isThat =
    words.size > 0 &&
    words.union(wordsIn(question)).isSubsetOf(name) &&
    name.isSubsetOf(words.union(around)) &&
    sizes.keys().every((unit) => its.has(unit));
  return isThat && !isGuess && !OF_OTHERS.test(before) && !SUM.test(before);
}

/** Whether a price that is gone may be another one in new words: a repair of taps is none of a roof. */
function mayBeReworded(gone: Price, { name, per, sort }: Price): boolean {
  if (gone.sort !== sort || gone.per !== per) return false;
  const [its, others] = [gone.name.difference(GENERAL), name.difference(GENERAL)];
  return its.size > 0 && others.size > 0
    ? !its.isDisjointFrom(others)
    : gone.name.size === 0 || name.size === 0 || !gone.name.isDisjointFrom(name);
}
