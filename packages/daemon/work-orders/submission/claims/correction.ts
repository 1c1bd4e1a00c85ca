import type { FactValues } from '../../facts-for-claims.ts';
import { type Answer, fits } from './answers.ts';
import type { SavedFact } from './auditor.ts';
import { plainText } from './plain-text.ts';

/** A fact with another value in it. Only that changes: all around it stays as the owner wrote it. */
export function correction({ factKey, text, phrase }: SavedFact, value: string, facts: FactValues): Answer[] {
  const saved = facts[factKey];
  const written = String(saved);
  if (!phrase || typeof saved === 'object' || !fits([factKey, written])) return [];
  const plain = plainText(written);
  const part = ` | ${plain} | `.indexOf(` | ${text} | `);
  const placeOf = (at: number) => {
    const rest = plain.slice(part + at);
    return Array.from({ length: written.length + 1 }, (_, from) => from).find(
      (from) => plainText(written.slice(from)) === rest,
    );
  };
  const [start, end] = [placeOf(phrase.start), placeOf(phrase.end)];
  if (part === -1 || start === undefined || end === undefined) return [];
  const answer: Answer = [factKey, `${written.slice(0, start)}${value}${written.slice(end)}`];
  return [answer].filter(fits);
}
