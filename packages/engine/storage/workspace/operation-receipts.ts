import { HOUR_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** What a caller's idempotency key stands for: nothing yet, another request, or this one with its first result. */
export type ReceiptLookup = { kind: 'none' } | { kind: 'conflict' } | { kind: 'replay'; result: unknown };

export function lookupOperationReceipt(
  { db }: WorkspaceStore,
  actorId: string,
  operation: string,
  idempotencyKey: string,
  requestHash: string,
  maxAgeHours = 24,
  now = new Date(),
): ReceiptLookup {
  const receipt = get<{ request_hash: string; result_json: string; created_at: string }>(
    db,
    `SELECT request_hash, result_json, created_at FROM operation_receipt
     WHERE actor_id = :actorId AND operation = :operation AND idempotency_key = :idempotencyKey`,
    { actorId, operation, idempotencyKey },
  );
  if (!receipt) return { kind: 'none' };
  // A time that cannot be read counts as fresh: repeating a write does more harm than refusing one.
  if (now.getTime() - Date.parse(receipt.created_at) > maxAgeHours * HOUR_MS) return { kind: 'none' };
  if (receipt.request_hash !== requestHash) return { kind: 'conflict' };
  return { kind: 'replay', result: JSON.parse(receipt.result_json) };
}

/** Keeps a write's result for retries, in place of what the key stood for before. */
export function saveOperationReceipt(
  { db }: WorkspaceStore,
  actorId: string,
  operation: string,
  idempotencyKey: string,
  requestHash: string,
  result: unknown,
  now = new Date(),
): void {
  writeTx(db, () =>
    run(
      db,
      `INSERT INTO operation_receipt (actor_id, operation, idempotency_key, request_hash, result_json, created_at)
       VALUES (:actorId, :operation, :idempotencyKey, :requestHash, :result, :now)
       ON CONFLICT (actor_id, operation, idempotency_key) DO UPDATE SET
         request_hash = excluded.request_hash,
         result_json = excluded.result_json,
         created_at = excluded.created_at`,
      {
        actorId,
        operation,
        idempotencyKey,
        requestHash,
        result: JSON.stringify(result),
        now: isoUtcNow(now),
      },
    ),
  );
}

/** Deletes the receipts that no longer count and answers how many there were. */
export function pruneOldOperationReceipts({ db }: WorkspaceStore, maxAgeHours = 24): number {
  const cutOff = isoUtcNow(new Date(Date.now() - Math.max(maxAgeHours, 1) * HOUR_MS));
  return writeTx(db, () => run(db, 'DELETE FROM operation_receipt WHERE created_at < :cutOff', { cutOff }));
}
