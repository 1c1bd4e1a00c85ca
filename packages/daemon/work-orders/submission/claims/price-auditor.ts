import { type Auditor, backedBy, contradictedBy, doubtedDespite, type Judgement } from './auditor.ts';
import { withoutMarks } from './fact-to-save.ts';
import { areOfOneSort, BUTTON, GENERAL, tellingIn, wordsIn } from './price-words.ts';
import { type PagePrice, type Price, pricesOn, type SavedPrice, savedPrices } from './prices.ts';
import { type Sizes, sizesIn } from './sizes.ts';

export const PRICE_AUDITOR: Auditor<PagePrice, SavedPrice> = {
  category: 'price',
  factKey: 'prices',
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
  subject: ({ words, sizes, sort }) =>
    [...words, ...Array.from(sizes, ([unit, counts]) => `${unit} ${[...counts]}`), sort].sort().join(' '),
  mayBeReworded,
};

/** How well a fact speaks of a price. */
interface Fit {
  fact: SavedPrice;
  hasAmount: boolean;
  /** The words that both have. */
  shared: ReadonlySet<string>;
  /** What these tell and a common size, less what the fact says besides. */
  weight: number;
  /** Both tell the same size, or are for as long. */
  isOfSize: boolean;
  /** All of the fact's name is said, and what its sizes are of. */
  isWhole: boolean;
  /** All of the fact's name is said, or a word that no other fact has. */
  isMeant: boolean;
  /** Its name, a size or a word tells that it speaks of the price. */
  isTelling: boolean;
}

/**
 * Whether the facts back a price: whether one has its amount, and no other saved price is named better. It may be called
 * something else than the fact, as people use their own words, but in a list some of these have to be the fact's. Where the
 * amount stands under another name as well, a word that only this one has tells that it was put on something else.
 */
function judgePrice(price: PagePrice, saved: readonly SavedPrice[]): Judgement {
  const [low, high] = price.value.split('-');
  if (Number(low) < Number(high)) {
    // "We clean gutters and roofs for $180 to $420" is right if both prices are.
    const first = judgePrice({ ...price, value: low! }, saved);
    return first.status === 'verified' ? judgePrice({ ...price, value: high! }, saved) : first;
  }
  const isFrom = /\bfrom\b[^$]*$/i.test(price.before);
  let match: Fit | undefined;
  let rival: Fit | undefined;
  for (const fit of fitsOf(price, saved)) {
    if (fit.hasAmount) match = isBetter(fit, match, isFrom) ? fit : match;
    else if (fit.isTelling && fit.fact.isExtra === price.isExtra)
      rival = isBetter(fit, rival, isFrom) ? fit : rival;
  }
  if (rival && isBetter(rival, match, isFrom)) {
    // What another fact has may be right for another size, or on another day.
    if (contradicts(price, rival) && (rival.isWhole || !match)) return contradictedBy(rival.fact);
  } else if (match && mayBeOf(price, match)) return backedBy(match.fact.factKey);
  return doubtedDespite(match?.fact);
}

/**
 * How much a word tells, where one in the name that only one fact uses tells 1. These are in proportion: one beside the name
 * tells less, and one of another line half. One for any work alone decides nothing, and less does one of the fact's name that
 * isn't said, as people may say it otherwise.
 */
const BESIDE = 0.75;
const FARTHER = 0.5;
const LITTLE = 0.25;
const UNSAID = 0.2;

/** Below a heading, "We also do piano tuning for $390" turns to something else. */
const TURNS_AWAY = /\b(?:also|another|as well|too)\b/i;

/** The facts that may speak of a price: those of its sort and size. */
function fitsOf(price: PagePrice, saved: readonly SavedPrice[]): Fit[] {
  const weights = weightsIn(saved);
  const around = price.around.join('; ');
  const own = price.words.union(wordsIn(price.question));
  const said = own.union(wordsIn(around));
  // "Crowns Port Adelaide $1,650" doesn't speak of what parking costs there. "Newtown $10" has nothing but the place.
  const isKnown = saved.some(
    ({ name, words }) => name.isSubsetOf(own) || !words.isDisjointFrom(price.telling),
  );
  const telling = (isKnown ? price.telling : price.words.difference(GENERAL)).union(
    tellingIn(`${price.question}\n${around}`),
  );
  // "30 minutes" may stand in a line of its own.
  const sizes = price.sizes.size > 0 ? price.sizes : sizesIn(around);
  // "Taps fixed for $89, no call-out fee" isn't what the call-out costs.
  const besides = wordsIn(/\b(?:free|incl\w*|no(?!-)|plus|without)\b.*/i.exec(price.behind)?.[0] ?? '');
  const named = [...price.rare.difference(besides)].filter((word) =>
    saved.some(({ name }) => name.has(word)),
  );
  return saved
    .filter((fact) => fact.sort === price.sort && !areOfOtherSize(sizes, fact))
    .filter(({ name }) => !name.isSubsetOf(besides) || name.isSubsetOf(price.name))
    .map((fact) => {
      // Who paints bedrooms for "$450 to $650" paints them from $450.
      const hasAmount = [fact.value, ...fact.value.split('-')].includes(price.value);
      // Also below "Blocked drains", "We repair taps for $95" speaks of no drains, if taps have a price.
      const isOfHeading = !TURNS_AWAY.test(price.before) && named.every((word) => fact.words.has(word));
      const shared = fact.words.intersection(isOfHeading ? said : own);
      const isOfSize = areOfSize(price.sizes, fact);
      let weight = Number(isOfSize);
      for (const word of shared)
        weight += weights.get(word)! * (price.name.has(word) ? 1 : price.words.has(word) ? BESIDE : FARTHER);
      const unsaid = Array.from(fact.name.difference(shared), (word) => weights.get(word)!);
      // Having its amount makes up for one word.
      if (weight > 0 && hasAmount) unsaid.sort((one, other) => other - one).shift();
      for (const each of unsaid) weight -= each * UNSAID;
      const isInFull = fact.name.isSubsetOf(shared);
      // "Driving lesson: $650" leaves out that ten cost that.
      const isWhole = isInFull && fact.sizes.keys().every((unit) => sizes.has(unit));
      const isMeant = isInFull || shared.values().some((word) => weights.get(word) === 1);
      // Of {"services": "Consultation $92"}, the key tells nothing.
      const hasName = shared.size > 0 && fact.name.difference(GENERAL).isSubsetOf(shared);
      const isTelling = isOfSize || hasName || !shared.isDisjointFrom(telling);
      return { fact, hasAmount, shared, weight, isOfSize, isWhole, isMeant, isTelling };
    });
}

const weightsBySaved = new WeakMap<readonly SavedPrice[], Map<string, number>>();

/** A word tells more the fewer facts use it. Every price asks for that again. */
function weightsIn(saved: readonly SavedPrice[]): Map<string, number> {
  return weightsBySaved.getOrInsertComputed(saved, () => {
    const keys = new Map<string, Set<string>>();
    for (const { factKey, words } of saved)
      for (const word of words) keys.getOrInsertComputed(word, () => new Set()).add(factKey);
    return new Map(Array.from(keys, ([word, { size }]) => [word, (GENERAL.has(word) ? LITTLE : 1) / size]));
  });
}

function isBetter(one: Fit, other: Fit | undefined, isFrom: boolean): boolean {
  if (!other) return true;
  if (Math.abs(one.weight - other.weight) > LITTLE) return one.weight > other.weight;
  if (one.isWhole !== other.isWhole) return one.isWhole;
  // "From" speaks of the cheapest that has these words.
  return (
    isFrom &&
    one.shared.symmetricDifference(other.shared).size === 0 &&
    Number.parseFloat(one.fact.value) < Number.parseFloat(other.fact.value)
  );
}

function areOfOtherSize(sizes: Sizes, fact: Price): boolean {
  return sizes.entries().some(([unit, counts]) => {
    const its = countsOf(fact.sizes, unit);
    if (its) return counts.isDisjointFrom(its);
    // "Ten lessons for $70", where that is the price of one.
    return fact.words.has(unit) && !counts.has(1) && !areOfSize(new Map([['', counts]]), fact);
  });
}

/** A number alone can be of anything. */
function areOfSize(sizes: Sizes, fact: Price): boolean {
  return sizes.entries().some(([unit, counts]) => {
    // "An hour" is 60 minutes.
    if (unit === 'per' && counts.has('h') && countsOf(fact.sizes, 'minute')?.has(60)) return true;
    if (unit === 'minute' && counts.has(60) && fact.sizes.get('per')?.has('h')) return true;
    const its = unit === '' ? [...fact.sizes.values()] : [countsOf(fact.sizes, unit)];
    return its.some((each) => each?.isSupersetOf(counts));
  });
}

/** A number such as that in "lesson_30" is one of minutes. */
function countsOf(sizes: Sizes, unit: string): ReadonlySet<number | string> | undefined {
  return sizes.get(unit) ?? (unit === 'minute' ? sizes.get('') : undefined);
}

/** Whether a price may be that of a fact with its amount, where no other fact is named more like it. */
function mayBeOf(price: PagePrice, { fact, isOfSize, isMeant, isTelling }: Fit): boolean {
  const { before, behind, words, name, isTold, isAgain, telling, rare, amounts } = price;
  const areCalledAlike = !name.difference(GENERAL).isDisjointFrom(fact.words);
  // "$55 one way, $100 return" are both of one fact.
  const isAmongIts = amounts.intersection(fact.amounts).size > 1;
  if (isTold) return !isAgain || isAmongIts || areCalledAlike || isMeant || telling.size === 0;
  if (isAgain && !rare.isSubsetOf(fact.words)) return false;
  const isItsOwn = (isTelling || isAmongIts) && telling.isSubsetOf(fact.words);
  // Below "Dentist", "Check-up and clean" has no word that tells, but it is just what the fact is called.
  const isExact = fact.name.symmetricDifference(wordsIn(`${before}$${behind}`)).size === 0;
  return (isOfSize || areCalledAlike || isItsOwn || isExact) && areOfOneSort(words, fact.words);
}

/** "Some charge a call-out fee of $200" may well be true, and "with the oven that makes $380" tells a sum. */
const NOT_ITS_OWN =
  /\b(?:average|elsewhere|many|most|normal|others?|some|their|them|they|typical|usual|so|altogether|comes? to|makes?|together|total)\b/i;

/** It takes the name of the fact, and nothing besides. */
function contradicts(price: PagePrice, { fact, shared }: Fit): boolean {
  const { before, label, question, isFurther, words, sizes } = price;
  // "Extra photos are $15 each, or $180 for the lot" speaks of something else the second time.
  if (isFurther && label) return false;
  const isThat =
    fact.name.isSubsetOf(shared) &&
    words.size > 0 &&
    words.union(wordsIn(question)).isSubsetOf(fact.name) &&
    sizes.keys().every((unit) => unit === 'per' || fact.sizes.has(unit));
  return isThat && !fact.isGuess && !NOT_ITS_OWN.test(before);
}

/** Whether a price that is gone may be another one in new words: a repair of taps is none of a roof. */
function mayBeReworded(gone: Price, { name, sort, sizes }: Price): boolean {
  const isForAsLong = gone.sizes.has('per') === sizes.has('per');
  if (gone.sort !== sort || !isForAsLong || areOfOtherSize(sizes, gone)) return false;
  const [its, others] = [gone.name.difference(GENERAL), name.difference(GENERAL)];
  return its.size > 0 && others.size > 0
    ? !its.isDisjointFrom(others)
    : name.size === 0 || !gone.name.isDisjointFrom(name);
}
