import type { BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';

export type LeadReceipt = BridgeResult<'leads.list'>['receipts'][number];
export type Verdict = BridgeInput<'leads.updateVerdict'>['verdict'];

/** In the order to choose from */
export const VERDICT_LABELS: Readonly<Record<Verdict, string>> = {
  pending: 'Waiting for a verdict',
  qualified: 'Qualified (genuine, no outcome yet)',
  won: 'Won',
  lost: 'Lost',
  spam: 'Spam',
};

export const FORWARD_LABELS = {
  delivered: 'Reached you',
  failed: 'Did not reach you',
  not_configured: 'Not forwarded (no webhook set)',
} as const;

/** The verdict as the owner gave it: a genuine enquiry without an outcome is stored as pending. */
export function verdictOf({ client_verdict, qualified_at }: LeadReceipt): Verdict {
  return client_verdict === 'pending' && qualified_at ? 'qualified' : client_verdict;
}
