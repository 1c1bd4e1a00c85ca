import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';

/** What the owner reads of the claims that no fact backs. */
export function claimDoubts({ findings }: ClaimAudit): string[] {
  const doubts = findings
    .filter(({ status }) => status !== 'verified')
    .map(({ category, extracted, status, detail }) => {
      if (status === 'unverified') return detail;
      const claim = `“${cutText(extracted, 120)}”`;
      return `The ${CLAIM_WORDS[category] ?? category} ${claim} contradicts your verified fact.`;
    });
  // One fact can back several claims.
  return [...new Set(doubts)].slice(0, 20);
}

const CLAIM_WORDS: Readonly<Record<string, string>> = { abn: 'ABN', phone: 'phone number' };
