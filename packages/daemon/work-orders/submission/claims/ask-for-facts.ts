import { cutText } from '#shared/cut-text.ts';
import { LONGEST_FACT } from '#shared/longest-fact.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { writtenAmount } from './amounts.ts';
import type { Auditor, Judgement } from './auditor.ts';
import { pricesListed } from './fact-texts.ts';
import type { Grounds } from './grounds.ts';
import { plainText } from './plain-text.ts';
import type { Said } from './said.ts';

export interface AskedFacts {
  /** What the owner is asked to save, by the keys of the facts. */
  factsToSave: Record<string, string>;
  /** What the owner reads of the claims that no fact backs, and of the facts to save. */
  questions: readonly string[];
}

/**
 * Asks for what would back the doubted claims of a kind: for all new prices in one fact, and for each fact that prices
 * contradict with all of them in it.
 */
export function askForFacts<Claim extends Said, Saved extends { factKey: string }>(
  doubted: ReadonlyMap<Claim, Judgement>,
  said: readonly Claim[],
  auditor: Auditor<Claim, Saved>,
  grounds: Grounds,
): AskedFacts {
  const { facts, factsThen = {}, asked } = grounds;
  const awaited = { ...facts, ...asked };
  const savedThen = auditor.savedIn(factsThen);
  const isOutdated = (claim: Claim, { status, matchedFactKey }: Judgement) =>
    status === 'mismatch' &&
    matchedFactKey! in factsThen &&
    auditor.judge(claim, savedThen).status === 'verified';
  const open = new Map([...doubted].filter((doubt) => !isOutdated(...doubt)));
  const { answered, keys, refused } = answersTo(open, said, auditor, grounds);
  const factsToSave: Record<string, string> = {};
  const questions = Array.from(doubted, ([claim, judgement]) => {
    const { status, matchedFactKey } = judgement;
    const isChange = status === 'mismatch';
    if (!open.has(claim))
      return `The fact “${matchedFactKey}” has changed since this Work Order was made. Have the work brought up to date.`;
    const key = keys.get(claim);
    if (key === undefined) {
      const claimed = cutText(auditor.wordings(claim)[0]!, 120);
      if (!isChange) return doubtInWords(claimed, judgement);
      return refused.has(claim)
        ? `The work has another price for “${claimed}” too. If both are right, have each called by a name of its own.`
        : [];
    }
    const words = String(answered[key]);
    // Whoever saved the words of two orders would lose the first. But an order that got what it asked for waits no longer.
    if (isChange && ![facts[key], words].includes(awaited[key]))
      return `Another Work Order asks for the fact “${key}” too. Settle that one first, then have this one checked again.`;
    factsToSave[key] = words;
    return isChange
      ? `If the work is right, save this under the fact key “${key}”: “${words}”.`
      : doubtInWords(words, judgement, key);
  });
  return { factsToSave, questions: questions.flat() };
}

/** Finds what the owner can save for each claim: the contradicted fact with its price in it, or a new one. */
function answersTo<Claim extends Said, Saved extends { factKey: string }>(
  doubted: ReadonlyMap<Claim, Judgement>,
  said: readonly Claim[],
  { factKey, judge, savedIn, wordings }: Auditor<Claim, Saved>,
  { facts, unconfirmed, asked }: Grounds,
) {
  /** The facts as they are once the owner has saved all that is asked for. */
  const answered: FactValues = { ...facts };
  /** The key of the one that then backs each claim. */
  const keys = new Map<Claim, string>();
  /** Claims that the work itself contradicts, so that the fact had better stay. */
  const refused = new Set<Claim>();
  const taken: FactValues = { ...asked, ...facts, ...unconfirmed };
  /** What speaks against the prices of each list, by its key. */
  const doubts = new Map<string, string>();
  let saved = savedIn(facts);
  for (const [claim, { status, matchedFactKey, detail, fact }] of doubted) {
    const isChange = status === 'mismatch';
    const words = wordings(claim)[0]!;
    const doubt = isChange ? '' : detail;
    const corrected = isChange ? corrections(claim, judge(claim, saved).fact ?? fact, answered) : [];
    // "Adult: $115" below "Sunset tour" may also be new beside the saved "Adult: $95".
    const mayBeNew = !isChange || corrected.some(([, value]) => !pricesListed(value).includes(words));
    const added = [
      ...recorded(matchedFactKey, taken),
      // What may be another fact's price is asked about apart.
      ...listsWith(words, { ...asked, ...answered }, taken).filter(
        ([key]) => (doubts.get(key) ?? doubt) === doubt,
      ),
      ...wordings(claim).map((each): Answer => [freeKey(factKey, { ...taken, ...answered }), each]),
    ];
    const answers = [...corrected, ...(mayBeNew ? added.filter(fits) : [])];
    const others = said.filter((each) => isChange && !doubted.has(each) && each.value === fact?.value);
    // Tried out, since the same rule will judge what the owner saves.
    const answer = answers.find(([key, value]) => {
      const next = [...saved.filter(({ factKey }) => factKey !== key), ...savedIn({ [key]: value })];
      const isRight =
        [claim, ...keys.keys()].every((each) => judge(each, next).status === 'verified') &&
        // What the work says elsewhere may not be taken back.
        others.every((each) => judge(each, next).fact?.value !== claim.value);
      if (isRight) saved = next;
      return isRight;
    });
    if (answer) {
      const [key, value] = answer;
      answered[key] = value;
      keys.set(claim, key);
      doubts.set(key, doubt);
    } else if (corrected.length > 0) refused.add(claim);
  }
  return { answered, keys, refused };
}

type Answer = readonly [key: string, words: string];

/** Settings has one line for a fact. */
function fits([, words]: Answer): boolean {
  return words.length <= LONGEST_FACT && !words.includes('\n');
}

/** What an agent has recorded, or written into the facts file. */
function recorded(key: string | null, facts: FactValues): Answer[] {
  const value = key === null ? null : facts[key];
  return typeof value === 'string' ? [[key!, value.replaceAll(/[“”]/g, '')]] : [];
}

/** New prices join others as far as each is still found there by its own words. A list that is taken stays as it is. */
function listsWith(words: string, lists: FactValues, taken: FactValues): Answer[] {
  return Object.entries(lists)
    .map(([key, listed]): Answer => [key, [...new Set([...pricesListed(String(listed)), words])].join(' | ')])
    .filter(
      ([key, longer]) => pricesListed(longer).includes(words) && (!(key in taken) || taken[key] === longer),
    );
}

/** Saving a fact replaces the one with its key. */
function freeKey(factKey: string, taken: FactValues): string {
  let key = factKey;
  for (let count = 2; key in taken; count += 1) key = `${factKey}_${count}`;
  return key;
}

/** The contradicted fact with the price in it. Only the amount changes: all around it stays as the owner wrote it. */
function corrections(price: Said, fact: Judgement['fact'], answered: FactValues): Answer[] {
  const value = fact && answered[fact.factKey];
  if (!fact?.phrase || typeof value === 'object') return [];
  const written = String(value);
  const plain = plainText(written);
  const part = ` | ${plain} | `.indexOf(` | ${fact.text} | `);
  const placeOf = (at: number) => {
    const rest = plain.slice(part + at);
    return Array.from({ length: written.length + 1 }, (_, from) => from).find(
      (from) => plainText(written.slice(from)) === rest,
    );
  };
  const [start, end] = [placeOf(fact.phrase.start), placeOf(fact.phrase.end)];
  if (part === -1 || start === undefined || end === undefined) return [];
  const answer: Answer = [
    fact.factKey,
    `${written.slice(0, start)}${writtenAmount(price)}${written.slice(end)}`,
  ];
  return [answer].filter(fits);
}

/** Where a fact has a claim's value, the agent may only have to call it the same. */
function doubtInWords(claimed: string, judgement: Judgement, factKey?: string): string {
  const toSave = `save these words under the fact key “${factKey}”.`;
  const ifOther = factKey ? `If not, and this is true, ${toSave}` : 'If not, have it taken out.';
  const ifNew = factKey ? `If it is true, ${toSave}` : 'Have it put in other words, or taken out.';
  const sameThing = 'If it speaks of this, have this called what that fact calls it.';
  return `${unbacked(claimed, judgement)} ${judgement.fact ? `${sameThing} ${ifOther}` : ifNew}`;
}

export function unbacked(claimed: string, { detail }: Judgement): string {
  return `No verified fact backs “${claimed}”. ${detail}`.trim();
}
