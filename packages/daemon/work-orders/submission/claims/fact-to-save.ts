import { cutText } from '#shared/cut-text.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import type { Judgement } from './auditor.ts';

export interface FactToSave {
  key: string;
  words: string;
}

/**
 * The fact that would back a claim, if one can. Whether it does is tried out, since the same rule will judge it. Saving a
 * fact replaces the one with its key, so each gets a key of its own, and the same words are asked for under one.
 */
export function factToSave(
  wordings: readonly string[],
  factKeys: readonly string[],
  taken: ReadonlyMap<string, unknown>,
  isBackedBy: (fact: FactValues) => boolean,
): FactToSave | null {
  const wordsFor = (key: string) =>
    wordings.find((words) => (!taken.has(key) || taken.get(key) === words) && isBackedBy({ [key]: words }));
  for (const name of factKeys) {
    let key = name;
    for (let count = 2; taken.has(key) && !wordsFor(key); count += 1) key = `${name}_${count}`;
    const words = wordsFor(key);
    if (words) return { key, words };
  }
  return null;
}

/** Tells of a claim that nothing backs, and what to do about it. */
export function doubtInWords(
  [alone, inSentence = alone]: readonly string[],
  { detail }: Judgement,
  fact: FactToSave | null,
): string {
  const claimed = fact?.words ?? cutText(inSentence!, 120);
  const advice = fact
    ? `If it is true, save these words under the fact key “${fact.key}”.`
    : 'Have it put in other words, or taken out.';
  return [`No verified fact backs “${claimed}”.`, detail, advice].filter(Boolean).join(' ');
}

/** What fields with a text are called, unlike those that tell what a price is for: { wash: '$45', groom: '$75' }. */
const FIELD =
  /^[\s"']*(?:a|amount|answer|body|content|desc(?:ription)?|details?|fee|heading|intro|item|job|label|name|note|package|plan|price|product|q|question|service|summary|text|title|treatment)["']?\s?[:=]/i;

/** As people write it who don't write programs, and without brackets that lack the other one. */
export function withoutMarks(text: string): string {
  return text
    .replace(FIELD, ' ')
    .replaceAll(/(?:[\s"`{}|*#<>=]|(?<!\w)'|'(?!\w)|\((?![^()]*\))|(?<!\([^()]*)\))+/g, ' ')
    .replaceAll(/[ .,]+(?=[,:])|(?<=:),|^(?:[\s,:;&-]|(?:and|but|or|plus|then)\b)+|[\s,:;&/-]+$/gi, '')
    .replace(/^\(([^()]*)\)$/, '$1');
}
