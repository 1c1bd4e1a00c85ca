import { cutText } from '#shared/cut-text.ts';
import { LONGEST_FACT } from '#shared/longest-fact.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { writtenAmount } from './amounts.ts';
import type { Finding } from './auditor.ts';
import { doubtInWords, freeKey } from './fact-to-save.ts';
import type { Grounds } from './grounds.ts';
import { plainText } from './plain-text.ts';
import { PRICE_AUDITOR } from './price-auditor.ts';
import { type PagePrice, pricesListed, savedPrices } from './prices.ts';
import type { Said } from './said.ts';

export interface AskedFacts {
  /** By their keys. */
  factsToSave: Record<string, string>;
  /** What the owner reads of them, by the findings that they settle. */
  questions: ReadonlyMap<Finding, string>;
}

const { factKey, judge, wordings } = PRICE_AUDITOR;

/** Asks for all new prices in one fact, and for each fact that prices contradict with all of them in it. */
export function askForPrices(
  doubted: ReadonlyMap<PagePrice, Finding>,
  { facts, asked }: Grounds,
  taken: FactValues,
): AskedFacts {
  /** The facts as they are once the owner has saved all that is asked for, and the key of the one that then backs each price. */
  const answered = { ...facts };
  const keys = new Map<PagePrice, string>();
  const questions = new Map<Finding, string>();
  for (const [price, finding] of doubted) {
    const isNew = finding.status === 'unverified';
    const answers = isNew ? additions(price, answered, taken) : corrections(price, answered);
    // Tried out for all prices at once, since the same rule will judge what the owner saves.
    const answer = answers.find(([key, words]) => {
      const saved = savedPrices({ ...answered, [key]: words });
      const areRight = [price, ...keys.keys()].every((each) => judge(each, saved).status === 'verified');
      return areRight && words.length <= LONGEST_FACT;
    });
    if (answer) {
      answered[answer[0]] = answer[1];
      keys.set(price, answer[0]);
    } else if (isNew) questions.set(finding, doubtInWords(cutText(wordings(price)[0]!, 120)));
  }
  const factsToSave: Record<string, string> = {};
  const awaited = { ...facts, ...asked };
  for (const [price, key] of keys) {
    const words = String(answered[key]);
    // Whoever saved the words of two orders would lose the first. But an order that got what it asked for waits no longer.
    const isFree = [facts[key], words].includes(awaited[key]);
    if (isFree) factsToSave[key] = words;
    const correction = isFree
      ? `If the work is right, save this under the fact key “${key}”: “${words}”.`
      : `Another Work Order asks for the fact “${key}” too. Have that one checked again and settled first, then this one.`;
    questions.set(doubted.get(price)!, key in facts ? correction : doubtInWords(words, key));
  }
  return { factsToSave, questions };
}

type Answer = [key: string, words: string];

/** New prices join others as far as each is still found there by its own words. */
function additions(price: PagePrice, answered: FactValues, taken: FactValues): Answer[] {
  const own = wordings(price)[0]!;
  const lists = Object.entries(answered).filter(([key]) => !(key in taken));
  const longer = lists.map(([key, words]): Answer => {
    return [key, [...new Set([...pricesListed(String(words)), own])].join(' | ')];
  });
  return [
    ...longer.filter(([, words]) => pricesListed(words).includes(own)),
    [freeKey(factKey, own, { ...taken, ...answered }), own],
  ];
}

/** The contradicted fact with the price in it. Of two amounts for one thing, the first stays. */
function corrections(price: PagePrice, answered: FactValues): Answer[] {
  const { matchedFactKey: key, phrase } = judge(price, savedPrices(answered));
  const fact = key === null ? null : answered[key];
  if (!phrase || typeof fact === 'object' || String(fact).length > LONGEST_FACT) return [];
  return [[key!, withAmount(String(fact), phrase, writtenAmount(price))]];
}

/** Only the amount changes: all around it stays as the owner wrote it, also what is read in a plain form. */
function withAmount(written: string, { start, end }: Said, amount: string): string {
  const { length } = plainText(written);
  const placeOf = (at: number) => {
    let from = written.length;
    while (plainText(written.slice(from)).length < length - at) from -= 1;
    return from;
  };
  return `${written.slice(0, placeOf(start))}${amount}${written.slice(placeOf(end))}`;
}
