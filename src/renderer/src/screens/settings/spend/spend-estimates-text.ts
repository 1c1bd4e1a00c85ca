import type { SpendEstimate } from '#bridge/calls/spend-estimates-calls.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { spendRequestLabel } from '#shared/spend-request-label.ts';
import { formatMicros } from '../../../components/format/money.ts';

/** Why such a charge can't be cleared yet; null when it can. */
export function spendClearBlockedReason({ waitingForPickup }: SpendEstimate): string | null {
  return waitingForPickup
    ? 'It may still settle by itself: the free pickup can still ask DataForSEO about it (Collect Results (US$0) in the Inbox). It can be cleared once that has run.'
    : null;
}

/** The ledger's note as a sentence, without the marker that it begins with. */
export function estimateReason(note: string | null): string {
  const reason = (note ?? '').replace(/^\s*estimate:\s*/i, '').trim();
  return upperFirst(reason) || 'The background service did not record why.';
}

export function spendClearWording(estimate: SpendEstimate, siteName: string) {
  const amount = formatMicros(estimate.estimatedMicros);
  return {
    title: `Stop counting the possible charge of ${amount} for “${spendRequestLabel(estimate)}”?`,
    body: `Its estimate of ${amount} (${siteName}) stops counting against the spend caps. If DataForSEO did charge it, the caps here will no longer include that charge. The spend record stays, marked as cleared by you.`,
    irreversible: 'A cleared estimate cannot be counted again.',
  };
}
