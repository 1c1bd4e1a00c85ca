import type { FactValues } from '../../facts-for-claims.ts';
import type { Auditor } from './auditor.ts';
import type { Said } from './said.ts';

/** The fact that would back a claim, if one can. Whether it does is tried out, since the same rule will judge it. */
export function factToSave<Claim extends Said, Saved>(
  claim: Claim,
  { factKey, wordings, savedIn, judge }: Auditor<Claim, Saved>,
  saved: readonly Saved[],
  taken: FactValues,
): { key: string; words: string } | null {
  const backs = (words: string) =>
    judge(claim, [...saved, ...savedIn({ [factKey]: words })]).status === 'verified';
  const words = wordings(claim).find(backs);
  return words === undefined ? null : { key: freeKey(factKey, words, taken), words };
}

/** Saving a fact replaces the one with its key, so each gets a key of its own, and the same words are asked for under one. */
export function freeKey(factKey: string, words: string, taken: FactValues): string {
  let key = factKey;
  for (let count = 2; key in taken && taken[key] !== words; count += 1) key = `${factKey}_${count}`;
  return key;
}

/**
 * Tells of a claim that nothing backs, and what to do about it. Where a fact has its value, the detail names that, and the
 * agent may only have to call it the same.
 */
export function doubtInWords(claimed: string, factKey?: string, detail = '', hasValueOfFact = false): string {
  const toSave = `save these words under the fact key “${factKey}”.`;
  const ifOther = factKey ? `If not, and this is true, ${toSave}` : 'If not, have it taken out.';
  const ifNew = factKey ? `If it is true, ${toSave}` : 'Have it put in other words, or taken out.';
  const advice = hasValueOfFact
    ? `If it speaks of this, have this called what that fact calls it. ${ifOther}`
    : ifNew;
  return [`No verified fact backs “${claimed}”.`, detail, advice].filter(Boolean).join(' ');
}

/** Names of fields that the owner needn't read, unlike those that tell what a price is for: { wash: '$45' }, "Service: $190". */
const UNTOLD_FIELD =
  /^[\s"'%$*]*(?:(?:export|const|let|set|var) )*(?:a|alt|amount|answer|aria-label|body|content|cost|desc(?:ription)?|details?|fee|heading|intro|item|job|label|name|note|package|plan|price|product|q|question|(?:service|treatment)(?!: (?:from )?\$)|summary|text|title|value)["'*]*\s?[:=]/i;

/** As people write it who don't write programs, and without brackets that lack the other one. */
export function withoutMarks(text: string): string {
  return text
    .replace(UNTOLD_FIELD, ' ')
    .replace(/ -?%\s*$/, '')
    .replaceAll(/(?:[\s"`{}|*#<>=]|(?<!\w)'|'(?!\w)|\((?![^()]*\))|(?<!\([^()]*)\))+/g, ' ')
    .replaceAll(/[ .]+(?=[,:])|^(?:[\s,:;&-]|(?:and|but|or|plus|then)\b)+|[\s,:;&/-]+$/gi, '');
}
