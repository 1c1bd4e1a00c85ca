import { cutText } from '#shared/cut-text.ts';
import type { CheckedClaims } from './audit-claims.ts';

/** What the owner reads of the claims that no fact backs, and is asked to save for them. */
export function claimDoubts({
  findings,
  questions,
}: Pick<CheckedClaims, 'findings' | 'questions'>): string[] {
  const contradictions = findings
    .filter(({ status }) => status === 'mismatch')
    .map(({ category, extracted, matchedFactKey, detail }) => {
      const claim = `${CLAIM_WORDS[category] ?? category} “${cutText(extracted, 120)}”`;
      return `The ${claim} contradicts your verified fact “${matchedFactKey}”. ${detail}`;
    });
  // One fact can back several claims.
  return [...new Set([...contradictions, ...questions])];
}

const CLAIM_WORDS: Readonly<Record<string, string>> = { abn: 'ABN', phone: 'phone number' };
