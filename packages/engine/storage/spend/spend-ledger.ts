import { wholeMicros } from '#dfs/micros.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow, utcDay, utcMonth } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { DfsStore } from './dfs-store.ts';

export type LedgerStatus = 'reserved' | 'settled' | 'ambiguous' | 'error' | 'refused' | 'imported';

export interface SpendLedgerRow {
  id: number;
  ts_utc: string;
  /** The day the row counts to, whenever it is settled. */
  day_utc: string;
  month_utc: string;
  site_uid: string | null;
  command: string;
  endpoint: string;
  cache_key: string | null;
  task_id: string | null;
  estimated_micros: number;
  actual_micros: number;
  status: LedgerStatus;
  /** May hold the provider's own words, which nobody has checked. */
  note: string | null;
}

export type SpendLedgerFilter = Optional<{
  siteUid: string | null;
  dayUtc: string | null;
  monthUtc: string | null;
  limit: number;
}>;

export interface HistoricalCharge {
  tsUtc: string;
  dayUtc: string;
  siteUid: string | null;
  command: string;
  endpoint: string;
  cacheKey: string | null;
  taskId: string | null;
  estimatedMicros: number;
  actualMicros: number;
  note: string | null;
}

/**
 * Sets the charge of a reservation, and tells whether it still was one. The service settles a whole purchase, with
 * `settleReconciledIntent`.
 */
export function settleReservation(
  spend: DfsStore,
  ledgerId: number,
  actualMicros: number,
  note: string,
): boolean {
  const charge = wholeMicros(actualMicros);
  const changed = writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_spend_ledger SET status = 'settled', actual_micros = :charge, note = :note
       WHERE id = :ledgerId AND status = 'reserved'`,
      { ledgerId, charge, note: shortNote(note) },
    ),
  );
  return changed === 1;
}

/** Holds a reservation at its estimate as a possible charge, and tells whether it still was a reservation. */
export function markLedgerEstimate(spend: DfsStore, ledgerId: number, note: string): boolean {
  const changed = writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_spend_ledger SET status = 'ambiguous', actual_micros = estimated_micros, note = :note
       WHERE id = :ledgerId AND status = 'reserved'`,
      { ledgerId, note: shortNote(note) },
    ),
  );
  return changed === 1;
}

/**
 * Has money that was set aside by a clock that was ahead count to today, by one that is known to be right. Today's cap
 * would not have it otherwise, and a later day's would begin with it.
 */
export function correctSpendAhead(spend: DfsStore, now = new Date()): void {
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_spend_ledger SET ts_utc = :now, day_utc = :day, month_utc = :month
       WHERE ts_utc > :now AND status <> 'imported'`,
      { now: isoUtcNow(now), day: utcDay(now), month: utcMonth(now) },
    ),
  );
}

/** Writes what became of a row, whatever it was before. A task id or note that isn't given stays. */
export function settleSpend(
  spend: DfsStore,
  ledgerId: number,
  actualMicros: number,
  {
    status = 'settled',
    taskId,
    note,
  }: Optional<{ status: LedgerStatus; taskId: string | null; note: string | null }> = {},
): void {
  const charge = wholeMicros(actualMicros);
  writeTx(spend.db, () =>
    run(
      spend.db,
      `UPDATE dfs_spend_ledger
       SET actual_micros = :charge, status = :status, task_id = coalesce(:taskId, task_id),
         note = coalesce(:note, note)
       WHERE id = :ledgerId`,
      { ledgerId, charge, status, taskId: taskId ?? null, note: note ?? null },
    ),
  );
}

export function getSpendLedgerRow(spend: DfsStore, ledgerId: number): SpendLedgerRow | null {
  return get(spend.db, 'SELECT * FROM dfs_spend_ledger WHERE id = :ledgerId', { ledgerId });
}

/**
 * The newest rows that pass every filter given. The service reads sums (`spend-sums.ts`) and single rows
 * (`getSpendLedgerRow`); agents have a view.
 */
export function listSpendLedger(spend: DfsStore, filter: SpendLedgerFilter = {}): SpendLedgerRow[] {
  return all(
    spend.db,
    `SELECT * FROM dfs_spend_ledger
     WHERE (:siteUid IS NULL OR site_uid = :siteUid)
       AND (:dayUtc IS NULL OR day_utc = :dayUtc)
       AND (:monthUtc IS NULL OR month_utc = :monthUtc)
     ORDER BY id DESC LIMIT :limit`,
    {
      siteUid: filter.siteUid || null,
      dayUtc: filter.dayUtc || null,
      monthUtc: filter.monthUtc || null,
      limit: Math.min(10_000, Math.max(1, filter.limit ?? 200)),
    },
  );
}

/** Brings in a charge from before this ledger. It never counts against a daily cap. */
export function insertHistoricalLedgerRow(spend: DfsStore, row: HistoricalCharge): void {
  const amounts = {
    estimatedMicros: wholeMicros(row.estimatedMicros),
    actualMicros: wholeMicros(row.actualMicros),
  };
  writeTx(spend.db, () =>
    run(
      spend.db,
      `INSERT INTO dfs_spend_ledger
         (ts_utc, day_utc, month_utc, site_uid, command, endpoint, cache_key, task_id, estimated_micros,
          actual_micros, status, note)
       VALUES (:tsUtc, :dayUtc, :monthUtc, :siteUid, :command, :endpoint, :cacheKey, :taskId, :estimatedMicros,
          :actualMicros, 'imported', :note)`,
      {
        tsUtc: row.tsUtc,
        dayUtc: row.dayUtc,
        monthUtc: row.dayUtc.slice(0, 7),
        siteUid: row.siteUid,
        command: row.command,
        endpoint: row.endpoint,
        cacheKey: row.cacheKey,
        taskId: row.taskId,
        ...amounts,
        note: row.note,
      },
    ),
  );
}

/** A note as it is kept: reasons can carry whole answers of the provider. */
export function shortNote(note: string): string {
  return Array.from(note).slice(0, 300).join('');
}
