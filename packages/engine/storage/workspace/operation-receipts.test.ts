/*
 * Pins down how long a stored result answers for its idempotency key, and when pruning may delete
 * it. Both tests move a faked clock to the exact limit and then one second past it. Only `Date` is
 * faked, so real timers keep running.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceStore } from '#test/support/workspace-store.ts';
import {
  lookupOperationReceipt,
  pruneOldOperationReceipts,
  saveOperationReceipt,
} from './operation-receipts.ts';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-08-05T10:00:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

test('a retry within 24 hours gets the first result, and another request under its key a conflict', () => {
  const store = workspaceStore();
  const lookup = (actor = 'agent', hash = 'a') => lookupOperationReceipt(store, actor, 'save', 'key', hash);
  expect(lookup()).toEqual({ kind: 'none' });
  saveOperationReceipt(store, 'agent', 'save', 'key', 'a', { id: 7 });
  // Exactly 24 hours old still counts, since only a greater age expires.
  vi.setSystemTime('2026-08-06T10:00:00Z');
  expect(lookup()).toEqual({ kind: 'replay', result: { id: 7 } });
  expect(lookup('agent', 'b')).toEqual({ kind: 'conflict' });
  expect(lookup('owner')).toEqual({ kind: 'none' });
  vi.setSystemTime('2026-08-06T10:00:01Z');
  expect(lookup()).toEqual({ kind: 'none' });
  // The expired row still holds the key, so this save overwrites its hash and result.
  saveOperationReceipt(store, 'agent', 'save', 'key', 'b', null);
  expect(lookup('agent', 'b')).toEqual({ kind: 'replay', result: null });
});

test('pruning never takes a receipt of the last hour', () => {
  const store = workspaceStore();
  saveOperationReceipt(store, 'agent', 'save', 'key', 'a', 1);
  vi.setSystemTime('2026-08-05T11:00:00Z');
  // Zero hours is raised to one, so the cut-off is 10:00:00, and a receipt of that very second
  // isn't before it.
  expect(pruneOldOperationReceipts(store, 0)).toBe(0);
  vi.setSystemTime('2026-08-05T11:00:01Z');
  expect(pruneOldOperationReceipts(store)).toBe(0);
  expect(pruneOldOperationReceipts(store, 0)).toBe(1);
});
