import { listOpenDispatchIntents } from '#engine/storage/spend/dispatch-intents.ts';
import {
  clearSpendEstimate,
  listSpendEstimates,
  liveHoldEnd,
} from '#engine/storage/spend/spend-estimates.ts';
import { getSpendLedgerRow } from '#engine/storage/spend/spend-ledger.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { SpendEstimate } from '#shared/daemon-registry/spend-estimates.ts';
import { DFS_COLLECT_NEXT_STEP } from '#shared/dfs-collect-next-step.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import type { Stored } from '../service-context.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { endLiveHolds } from './collect/end-live-holds.ts';
import { giveUp } from './collect/find-lost-answers.ts';

/** The paid requests that count at their estimate, since their answer never came back. */
export function openEstimates({ stores }: Stored): DaemonOutput<'spend.estimates'> {
  const { dfs } = stores;
  const now = isoUtcNow(dfs.nowFn());
  const estimates = listSpendEstimates(dfs).map((row): SpendEstimate => {
    const heldUntil = liveHoldEnd(dfs, row.id);
    return {
      ledgerId: row.id,
      at: row.ts_utc,
      siteUid: row.site_uid,
      command: row.command,
      endpoint: row.endpoint,
      estimatedMicros: row.estimated_micros,
      note: row.note,
      waitingForPickup: row.waiting_for_pickup === 1 && !(heldUntil !== null && heldUntil <= now),
      ...(heldUntil !== null && { heldUntil }),
    };
  });
  return { estimates, totalMicros: sumOf(estimates, ({ estimatedMicros }) => estimatedMicros) };
}

/** The owner's decision to stop counting one of them. What was settled meanwhile stays as it is. */
export function clearEstimate({ stores }: Stored, ledgerId: number): DaemonOutput<'spend.clearEstimate'> {
  const { dfs } = stores;
  endLiveHolds(dfs);
  const before = getSpendLedgerRow(dfs, ledgerId);
  if (!before) throw new AppError('not_found', 'There is no such paid request.', { ledgerId });
  const heldUntil = liveHoldEnd(dfs, ledgerId);
  if (heldUntil !== null && heldUntil <= isoUtcNow(dfs.nowFn())) {
    for (const intent of listOpenDispatchIntents(dfs)) if (intent.ledger_id === ledgerId) giveUp(dfs, intent);
  }
  const cleared = clearSpendEstimate(dfs, ledgerId, `Cleared by the owner. ${before.note ?? ''}`.trim());
  const { status } = getSpendLedgerRow(dfs, ledgerId)!;
  if (status === 'ambiguous') throw stillInDoubt(ledgerId, heldUntil);
  return { ledgerId, cleared, clearedMicros: cleared ? before.estimated_micros : 0, status };
}

function stillInDoubt(ledgerId: number, heldUntil: string | null): AppError {
  const until = plainDateTime(heldUntil, { timeZone: workspaceTimeZone() });
  return new AppError(
    'conflict',
    'This request may still turn out to be charged, so its estimate goes on counting.',
    { reason: 'waiting_for_pickup', ledgerId, ...(heldUntil !== null && { heldUntil }) },
    until ? `Clear it after ${until}.` : DFS_COLLECT_NEXT_STEP,
  );
}
