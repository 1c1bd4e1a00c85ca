import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';
import { LIVE_HOLD_DAYS, OPEN_INTENT } from './dispatch-intents.ts';
import { type SpendLedgerRow, shortNote } from './spend-ledger.ts';

/** A charge that may have been made: the request's answer never came back, so it counts at its estimate. */
export interface SpendEstimateRow extends SpendLedgerRow {
  /** 1 while the free collection of waiting results may still settle it. */
  waiting_for_pickup: 0 | 1;
}

/** An open dispatch intent owns the ledger row, and will settle it. */
const OPEN_INTENT_FOR_LEDGER = `EXISTS (
  SELECT 1 FROM dfs_dispatch_intents AS intent
  WHERE intent.ledger_id = dfs_spend_ledger.id AND ${OPEN_INTENT}
)`;

/**
 * An open task stands for a request paid under the ledger row that may have been sent. The last ":" keeps row 1
 * from matching the tasks of row 12.
 */
const WAITING_ROW_FOR_LEDGER = `EXISTS (
  SELECT 1 FROM dfs_pending_tasks AS task
  WHERE task.status IN ('submitted', 'ambiguous') AND (
    task.task_id = 'ambiguous:live:' || dfs_spend_ledger.id
    OR instr(task.task_id, 'ambiguous:live:' || dfs_spend_ledger.id || ':') = 1
    OR instr(task.task_id, 'ambiguous:' || dfs_spend_ledger.id || ':') = 1
  )
)`;

/** Every possible charge, oldest first. */
export function listSpendEstimates(spend: DfsStore): SpendEstimateRow[] {
  return all(
    spend.db,
    `SELECT *, (${OPEN_INTENT_FOR_LEDGER} OR ${WAITING_ROW_FOR_LEDGER}) AS waiting_for_pickup
     FROM dfs_spend_ledger WHERE status = 'ambiguous' ORDER BY id`,
  );
}

/**
 * When the hold of a live request runs out: its answer can't be fetched later, so nothing else ends the doubt. Null
 * for a queued request.
 */
export function liveHoldEnd(spend: DfsStore, ledgerId: number): string | null {
  return get<{ held_until: string | null }>(
    spend.db,
    `SELECT coalesce(
       (SELECT max(receipt_expires_at) FROM dfs_pending_tasks
        WHERE task_id = :held OR instr(task_id, :held || ':') = 1),
       -- Its tasks may have been sent again since, and are those of another request then.
       (SELECT strftime('%Y-%m-%dT%H:%M:%SZ', created_at, :held_days || ' days') FROM dfs_dispatch_intents
        WHERE ledger_id = :ledgerId AND mode = 'live')
     ) AS held_until`,
    { held: `ambiguous:live:${ledgerId}`, ledgerId, held_days: LIVE_HOLD_DAYS },
  )!.held_until;
}

/**
 * The owner's decision to stop counting a possible charge. Answers false, and changes nothing, when the row is
 * no possible charge any more or something may still settle it.
 */
export function clearSpendEstimate(spend: DfsStore, ledgerId: number, note: string): boolean {
  const changed = writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_spend_ledger SET status = 'error', actual_micros = 0, note = :note
       WHERE id = :ledgerId AND status = 'ambiguous'
         AND NOT ${OPEN_INTENT_FOR_LEDGER} AND NOT ${WAITING_ROW_FOR_LEDGER}`,
      { ledgerId, note: shortNote(note) },
    ),
  );
  return changed === 1;
}

/** The reservations made before an instant that nothing will settle by itself, oldest first. */
export function listOrphanReservations(spend: DfsStore, before: string): SpendLedgerRow[] {
  return all(
    spend.db,
    `SELECT * FROM dfs_spend_ledger
     WHERE status = 'reserved' AND ts_utc < :before AND NOT ${OPEN_INTENT_FOR_LEDGER} ORDER BY id`,
    { before },
  );
}
