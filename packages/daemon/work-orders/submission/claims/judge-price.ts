import { type Judgement, OF_OTHERS } from './judge-number.ts';
import { GENERAL, isSentence, mayMean, type Price, type SavedPrice, wordsIn } from './prices.ts';
import type { Sizes } from './sizes.ts';

/**
 * Whether the facts back a price. In a list it takes the name of the fact. In a sentence people use their own words, so a
 * saved amount is enough, unless they name another saved price better.
 */
export function judgePrice(price: Price, saved: readonly SavedPrice[]): Judgement {
  const around = wordsIn([price.question, ...price.around.filter((line) => !isSentence(line))].join(' '));
  const heading = wordsIn(price.heading);
  const weights = weightsOf(saved);
  // "Taps fixed for $89, no call-out fee" isn't what the call-out costs.
  const besides = wordsIn(/\b(?:free|incl\w*|no|without)\b.*/i.exec(price.behind)?.[0] ?? '');
  const possible = saved
    .filter(
      (fact) =>
        fact.sort === price.sort &&
        !areOfOtherSize(price, fact) &&
        (fact.name.size === 0 || !fact.name.isSubsetOf(besides)),
    )
    .map((fact) => {
      const isPer = price.per !== '' && price.per === fact.per;
      const isCounted = isPer || isOfSize(price, fact);
      let weight = Number(isCounted);
      const shared = new Set<string>();
      for (const word of fact.words) {
        const share = price.name.has(word)
          ? 1
          : price.words.has(word)
            ? 0.5
            : around.has(word)
              ? 0.5
              : heading.has(word)
                ? 0.1
                : 0;
        if (share === 0) continue;
        shared.add(word);
        weight += share * weights.get(word)!;
      }
      return { fact, weight, shared, isCounted, besides: fact.name.difference(shared).size };
    });
  type Fit = (typeof possible)[number];
  const isFrom = /\bfrom\b[^$]*$|\bstart/i.test(price.before);
  const isBetter = (one: Fit, other: Fit) => {
    if (Math.abs(one.weight - other.weight) > LITTLE) return one.weight > other.weight;
    // "From" speaks of the cheapest that has these words, and else they are all of one name.
    const haveSame = one.shared.symmetricDifference(other.shared).size === 0;
    if (isFrom) return haveSame && amountOf(one.fact) < amountOf(other.fact);
    return one.besides === 0 && other.besides > 0;
  };
  const best = (fits: readonly Fit[]) =>
    fits.reduce<Fit | undefined>(
      (found, each) => (!found || isBetter(each, found) ? each : found),
      undefined,
    );
  const same = best(possible.filter(({ fact }) => isSame(price, fact)));
  // A word, a size or its whole name has to speak of it.
  const isCalled = ({ shared, besides, isCounted }: Fit) =>
    isCounted || besides === 0 || !shared.isSubsetOf(GENERAL);
  const other = best(
    possible.filter((fit) => !isSame(price, fit.fact) && isCalled(fit) && fit.fact.isExtra === price.isExtra),
  );
  const isOther = other && (!same || isBetter(other, same));
  // "It" and "they" refer back, to something that has to be what the fact speaks of, as an answer has to be.
  const isAnswer = same && !same.shared.isSubsetOf(GENERAL);
  const refersBack = !wordsIn(price.label).isSubsetOf(GENERAL);
  const isInSentence = isSentence(`${price.before}$${price.behind}`);
  const isTold = isInSentence ? !refersBack || isAnswer : price.question && isAnswer;
  if (same && !isOther && (isTold || isNamed(price, around.union(heading), same.fact)))
    return { status: 'verified', matchedFactKey: same.fact.factKey, detail: 'It matches the verified fact.' };
  // Of a price that another fact has, a sentence may say more than was understood.
  const isElsewhere = isInSentence && isAnswer && same.fact.factKey !== other?.fact.factKey;
  if (isOther && !isElsewhere && contradicts(price, around, other.fact)) {
    const detail = `The verified fact says “${other.fact.text.slice(0, 200)}”.`;
    return { status: 'mismatch', matchedFactKey: other.fact.factKey, detail };
  }
  const detail = same
    ? `The number is that of the verified fact “${same.fact.factKey}”, which may speak of something else.`
    : '';
  return { status: 'unverified', matchedFactKey: null, detail };
}

function amountOf({ value }: SavedPrice): number {
  return Number.parseFloat(value);
}

/** What a word for any work weighs, of which one alone decides nothing. */
const LITTLE = 0.25;

/** A word tells more the fewer facts use it. */
function weightsOf(saved: readonly SavedPrice[]): ReadonlyMap<string, number> {
  const uses = new Map<string, Set<string>>();
  for (const { factKey, words } of saved)
    for (const word of words) uses.getOrInsertComputed(word, () => new Set()).add(factKey);
  return new Map(Array.from(uses, ([word, keys]) => [word, (GENERAL.has(word) ? LITTLE : 1) / keys.size]));
}

/** Who paints bedrooms for "$450 to $650" paints them from $450. */
function isSame({ value }: Price, fact: SavedPrice): boolean {
  const stated = fact.value.split('-');
  const places = value.split('-').map((end) => stated.indexOf(end));
  return places.every((place, at) => place >= 0 && place >= (places[at - 1] ?? 0));
}

function areOfOtherSize({ nearSizes, per }: Price, fact: SavedPrice): boolean {
  if (per !== '' && fact.per !== '' && per !== fact.per) return true;
  return [...nearSizes].some(([unit, counts]) => {
    const its = countsOf(fact.nearSizes, unit);
    if (its) return counts.isDisjointFrom(its);
    // "Ten lessons for $70", where that is the price of one.
    return (
      !countsOf(fact.sizes, unit) &&
      fact.words.has(unit) &&
      !counts.has(1) &&
      !fact.sizes.get('')?.isSupersetOf(counts)
    );
  });
}

function isOfSize({ sizes }: Pick<Price, 'sizes'>, fact: SavedPrice): boolean {
  const all = new Set([...fact.sizes.values()].flatMap((counts) => [...counts]));
  return [...sizes].some(([unit, counts]) =>
    (unit === '' ? all : countsOf(fact.sizes, unit))?.isSupersetOf(counts),
  );
}

/** A number such as that in "lesson_30" is one of minutes. */
function countsOf(sizes: Sizes, unit: string): ReadonlySet<number> | undefined {
  return sizes.get(unit) ?? (unit === 'minute' ? sizes.get('') : undefined);
}

/** "With the oven that makes $380" tells a sum. */
const SUM = /\b(?:so|altogether|comes? to|makes?|together|total)\b/i;

/** In a list, a price has the name of the fact. What surrounds it has to tell more of "Standard" and "30 minutes". */
function isNamed(price: Price, around: ReadonlySet<string>, fact: SavedPrice): boolean {
  const isSize = isOfSize(price, fact);
  // Of "9kg $6, 14kg $9", a page says "Small load, 9 kg: $6".
  if (isSize && fact.isSize) return true;
  if (!mayMean(price.words, price.name, fact)) return false;
  return !price.words.isSubsetOf(GENERAL) || isSize || fact.name.difference(GENERAL).isSubsetOf(around);
}

/** It takes the name of the fact, and nothing besides. */
function contradicts(
  { before, label, isFurther, isExtra, words }: Price,
  around: ReadonlySet<string>,
  { name, isGuess }: SavedPrice,
): boolean {
  // "Call-out $89, then $120 per hour" speaks of something else the second time.
  if (isFurther && label) return false;
  const isThat = words.size > 0 && words.isSubsetOf(name) && name.isSubsetOf(words.union(around));
  return isThat && !isGuess && !OF_OTHERS.test(before) && !SUM.test(before) && !isExtra;
}

/** Whether a price that is gone may be another one in new words: a repair of taps is none of a roof. */
export function areAlike(gone: Price, { words, sizes }: Price): boolean {
  if (areOther(gone.sizes, sizes)) return false;
  const [its, others] = [gone.words.difference(GENERAL), words.difference(GENERAL)];
  return its.size > 0 && others.size > 0
    ? !its.isDisjointFrom(others)
    : gone.words.size === 0 || words.size === 0 || !gone.words.isDisjointFrom(words);
}

function areOther(some: Sizes, others: Sizes): boolean {
  return [...some].some(([unit, counts]) => others.get(unit)?.isDisjointFrom(counts));
}
