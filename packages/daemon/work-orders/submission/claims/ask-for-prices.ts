import { cutText } from '#shared/cut-text.ts';
import { listed } from '#shared/listed.ts';
import { type Answer, Answers, recorded } from './answers.ts';
import type { AskedFacts, Doubts } from './ask-for-facts.ts';
import { correction } from './correction.ts';
import { pricesListed } from './fact-texts.ts';
import { amountFor, calledLike, headingOf, wordingBelowHeading, wordingOf } from './price-wording.ts';
import { termsIn } from './price-words.ts';
import type { PagePrice, SavedPrice } from './prices.ts';
import { type RisenFact, risenFacts } from './risen-prices.ts';

type PriceDoubts = Doubts<PagePrice, SavedPrice>;
type PriceAnswers = Answers<PagePrice, SavedPrice>;

/**
 * Asks for all new prices in one fact, and for each fact that prices contradict with all of them in it. Where only the owner
 * knows whether these have changed or are for something else, the first way out saves them beside that fact.
 */
export function askForPrices(doubts: PriceDoubts): AskedFacts {
  const { doubted, grounds } = doubts;
  const { facts, asked = {} } = grounds;
  const { answers, refused } = answersTo(doubts);
  const beside = answersBeside(answers, doubts);
  const risen = risenFacts(doubts, answers.facts);
  for (const [key, { text }] of risen) answers.facts[key] = text;
  // Whoever saved the words of two orders would lose the first. But an order that got what it asked for waits no longer.
  const isAwaited = (key: string) => key in asked && ![facts[key], answers.facts[key]].includes(asked[key]);
  const corrected = new Set(answers.keys.values());
  // What goes on from another order's words names all that these change.
  const named = new Map([...risen].filter(([key]) => !corrected.has(key) || isAwaited(key)));
  const waysOut = (price: PagePrice) => {
    const key = answers.keys.get(price);
    if (key === undefined) return refused.has(price) ? inTwoWays(price) : [];
    const keyBeside = beside.keys.get(price);
    const change = isAwaited(key)
      ? `Another Work Order asks for the fact “${key}” too. Settle that one first, then have this one checked again.`
      : answers.toSave(keyBeside ? 'only the work is' : 'the work is', key);
    return [keyBeside ? beside.toSave('both are', keyBeside) : [], named.has(key) ? [] : change].flat();
  };
  // What may well stay as it is isn't kept from other orders.
  const open = new Set(Array.from(beside.keys.keys(), (price) => answers.keys.get(price)!));
  const kept = Object.entries(answers.factsToSave()).filter(([key]) => !open.has(key) && !isAwaited(key));
  return {
    factsToSave: {
      ...Object.fromEntries(kept),
      ...beside.factsToSave(),
      ...Object.fromEntries(Array.from(named, ([key, { text }]) => [key, text])),
    },
    questions: [
      ...Array.from(doubted, ([price, judgement]) =>
        judgement.status === 'mismatch' ? waysOut(price) : answers.question(price, judgement),
      ).flat(),
      ...Array.from(named, whetherRisen),
    ],
  };
}

function whetherRisen([key, { text, prices }]: [string, RisenFact]): string {
  const said = listed(prices.map((price) => `“${price}”`));
  return `The verified fact “${key}” says ${said}. If that has changed, save this under the fact key “${key}”: “${text}”.`;
}

function inTwoWays(price: PagePrice): string {
  const claimed = cutText(wordingOf(price), 120);
  return `The work has another price for “${claimed}” too. If both are right, have each called by a name of its own.`;
}

/** Finds what the owner can save for each price: the contradicted fact with the price in it, or a list of new ones. */
function answersTo({ doubted, said, auditor, grounds }: PriceDoubts) {
  const answers: PriceAnswers = new Answers(auditor, grounds);
  /** Prices that the work itself contradicts, so that the fact had better stay. */
  const refused = new Set<PagePrice>();
  /** What speaks against the prices of each list, by its key. */
  const doubts = new Map<string, string>();
  const awaited = auditor.savedIn(grounds.asked ?? {});
  for (const [price, { status, matchedFactKey, detail, fact }] of doubted) {
    const isChange = status === 'mismatch';
    // A page that waits too has another price in these words.
    const isAmbiguous = calledLike(price, awaited).some(({ value }) => value !== price.value);
    const words = isAmbiguous ? wordingBelowHeading(price) : wordingOf(price);
    const doubt = isChange ? '' : detail;
    const contradicted = isChange && (answers.judge(price).fact ?? fact);
    const corrected = contradicted
      ? correction(contradicted, amountFor(contradicted, price), answers.facts)
      : [];
    // "Adult: $115" below "Sunset tour" may also be new beside the saved "Adult: $95".
    const mayBeNew = !isChange || corrected.some(([, value]) => !pricesListed(value).includes(words));
    const added = [
      ...recorded(matchedFactKey, grounds),
      // What may be another fact's price is asked about apart.
      ...listsWith(words, answers).filter(([key]) => (doubts.get(key) ?? doubt) === doubt),
      [answers.freeKey(), words] as const,
    ];
    const others = said.filter((each) => isChange && !doubted.has(each) && each.value === fact?.value);
    // What the work says elsewhere may not be taken back.
    const isRight = (saved: readonly SavedPrice[]) =>
      others.every((each) => auditor.judge(each, saved).fact?.value !== price.value);
    if (answers.take(price, [...corrected, ...(mayBeNew ? added : [])], isRight))
      doubts.set(answers.keys.get(price)!, doubt);
    else if (corrected.length > 0) refused.add(price);
  }
  return { answers, refused };
}

/** New prices join others as far as each is still found there by its own words. What another order asks for stays as it is. */
function listsWith(words: string, answers: PriceAnswers): Answer[] {
  const longer = answers
    .added()
    .map(([key, list]): Answer => [key, [...new Set([...pricesListed(list), words])].join(' | ')]);
  return [...answers.asked, ...longer].filter(([, list]) => pricesListed(list).includes(words));
}

/**
 * Finds what saves contradicting prices beside the facts, below their page's heading. Where that tells nothing new, or the pages
 * had a contradicted amount before, it has changed, and there is nothing to choose.
 */
function answersBeside(
  answers: PriceAnswers,
  { doubted, stood, auditor, grounds }: PriceDoubts,
): PriceAnswers {
  const { facts } = grounds;
  const hasChanged = (price: PagePrice) => {
    const { factKey, text, value } = doubted.get(price)!.fact!;
    const isKnown = termsIn(headingOf(price) ?? '').isSubsetOf(termsIn(`${factKey} ${text}`));
    return isKnown || stood.some((each) => each.value === value);
  };
  const contradicting = [...answers.keys].filter(
    ([price, key]) => key in facts && doubted.get(price)!.status === 'mismatch',
  );
  const changed = new Set(contradicting.flatMap(([price, key]) => (hasChanged(price) ? key : [])));
  const apart = contradicting.flatMap(([price, key]) => (changed.has(key) ? [] : price));
  const beside: PriceAnswers = new Answers(auditor, { ...grounds, facts: { ...answers.facts, ...facts } });
  for (const price of apart) {
    const words = wordingBelowHeading(price);
    // Half an answer would have the rest replaced all the same.
    if (!beside.take(price, [...listsWith(words, beside), [beside.freeKey(), words]]))
      return new Answers(auditor, grounds);
  }
  return beside;
}
