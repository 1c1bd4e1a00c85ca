/*
 * Follows paid requests through the spend database, from the plan to the moment their results may
 * be stored. Each test starts with a store of its own and plans intents; where money matters it
 * reserves some, which links a ledger row to the intent. The intent, its entries and that ledger
 * row are then moved on by separate calls, and the tests check that the three agree on what is
 * open, paid or owed. Pending tasks come in only at the end, where they decide when an accepted
 * entry can be used.
 */
import { expect, test } from 'vitest';
import { planIntent, spendStore } from '#test/support/spend-store.ts';
import {
  getDispatchIntent,
  listOpenDispatchIntents,
  markIntentDispatched,
  recordDispatchIntent,
  releaseDispatchIntent,
  settleReconciledIntent,
} from './dispatch-intents.ts';
import {
  acceptIntentEntry,
  claimIntentEntry,
  countIntentEntries,
  type EntryOutcome,
  listIntentEntries,
  listMaterialisableEntries,
  listUnmaterialisedEntries,
  setIntentEntryOutcome,
} from './intent-entries.ts';
import { markPendingStatus, savePendingTask } from './pending-tasks.ts';
import { reserveSpend } from './reserve-spend.ts';
import { getSpendLedgerRow, settleSpend } from './spend-ledger.ts';

const paid = { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 600 };

test('an intent is recorded whole, with a context for each entry, or not at all', () => {
  const spend = spendStore();
  // It dates answers and tasks alone.
  spend.useClock(() => new Date('2000-01-01T00:00:00Z'));
  // The half micro shows the rounding, and `device`, which is no declared field, shows that extra
  // fields are kept.
  const intent = {
    intentId: 'intent-1',
    siteUid: null,
    namespace: 'serp_maps' as const,
    mode: 'queued' as const,
    endpoint: '/v3/maps',
    estimatedMicros: 1200.5,
    entries: [1, 2].map((sampleIndex) => ({ cacheKey: 'key', sampleIndex, estimatedMicros: 600 })),
    device: 'mobile',
  };
  // The count of contexts is checked before the transaction starts, so nothing is written and the
  // same intent id can still be recorded below.
  expect(() => recordDispatchIntent(spend, { intent, action: 'maps', entryContexts: [{}] })).toThrow(
    'Every dispatch intent entry needs its own context.',
  );
  const input = { intent, action: 'maps' as const, entryContexts: [{ point: 1 }, null] };
  const row = recordDispatchIntent(spend, input);
  expect(row).toEqual(getDispatchIntent(spend, 'intent-1'));
  // The column holds whole micros, so 1200.5 becomes 1201, while `intent_json` below keeps 1200.5
  // as it was given.
  expect(row).toMatchObject({
    state: 'planned',
    estimated_micros: 1201,
    ledger_id: null,
    actual_micros: null,
  });
  expect(row.created_at > '2020').toBe(true);
  expect(JSON.parse(row.intent_json)).toEqual(intent);
  const entries = listIntentEntries(spend, 'intent-1');
  expect(entries).toMatchObject([
    { entry_index: 0, sample_index: 1, context_json: '{"point":1}', outcome: null, materialised_at: null },
    { entry_index: 1, sample_index: 2, context_json: '{}', outcome: null, materialised_at: null },
  ]);
  // The intent's own row is inserted first, so a repeated id fails there and the entries of the
  // first recording stay as they were.
  expect(() => recordDispatchIntent(spend, input)).toThrow('UNIQUE');
  expect(listIntentEntries(spend, 'intent-1')).toEqual(entries);
});

test('an intent is open until every entry of the sent request has a known fate', () => {
  const spend = spendStore();
  planIntent(spend, 'planned');
  planIntent(spend, 'reserved');
  reserveSpend(spend, { ...paid, intentId: 'reserved' });
  // One entry without a known fate is enough to keep an intent open: null in the first,
  // `ambiguous` in the second, although its other entry was rejected.
  const sent: Record<string, (EntryOutcome | null)[]> = {
    untold: ['fetched', null],
    unsure: ['ambiguous', 'rejected'],
    known: ['submitted', 'released'],
  };
  for (const [intentId, entryOutcomes] of Object.entries(sent)) {
    planIntent(spend, intentId, { cacheKeys: ['a', 'b'], note: 'planned' });
    // The charge is unknown for all three, yet `known` still counts as closed: for a dispatched
    // intent only the outcomes of its entries decide.
    markIntentDispatched(spend, intentId, { actualMicros: null, entryOutcomes });
  }
  for (const intentId of ['released', 'reconciled']) planIntent(spend, intentId);
  releaseDispatchIntent(spend, 'released', '');
  settleReconciledIntent(spend, 'reconciled', 0, '');
  // No note was passed when it was marked as dispatched, so the planned one is kept.
  expect(getDispatchIntent(spend, 'known')).toMatchObject({ state: 'dispatched', note: 'planned' });
  const open = listOpenDispatchIntents(spend).map((intent) => intent.intent_id);
  // Sorted here because the list is ordered by creation time, which intents made this quickly may
  // share.
  expect(open.sort()).toEqual(['planned', 'reserved', 'unsure', 'untold']);
});

test('a released intent frees its money unless a charge is known', () => {
  const spend = spendStore();
  const ledgerIds = ['unsent', 'charged'].map((intentId) => {
    planIntent(spend, intentId, { cacheKeys: ['a', 'b', 'c'] });
    return reserveSpend(spend, { ...paid, intentId });
  });
  // Two outcomes for three entries: the third stays null, so the release below meets a fetched, an
  // ambiguous and an untold entry.
  markIntentDispatched(spend, 'charged', { actualMicros: 500, entryOutcomes: ['fetched', 'ambiguous'] });
  // Must come before the release, which only changes ledger rows that are still reserved or
  // ambiguous. Once settled, this row keeps its 500.
  settleSpend(spend, ledgerIds[1]!, 500);
  for (const intentId of ['unsent', 'charged']) {
    releaseDispatchIntent(spend, intentId, 'never sent');
    expect(getDispatchIntent(spend, intentId)).toMatchObject({ state: 'released', actual_micros: 0 });
  }
  expect(ledgerIds.map((id) => getSpendLedgerRow(spend, id))).toMatchObject([
    { status: 'error', actual_micros: 0, note: 'never sent' },
    { status: 'settled', actual_micros: 500, note: null },
  ]);
  const outcomes = listIntentEntries(spend, 'charged').map((entry) => entry.outcome);
  expect(outcomes).toEqual(['fetched', 'released', 'released']);
  // Both intents have an entry for `a`, but the unsent one was released and is owed nothing. The
  // fetched one is still owed its result, even though its intent is now released.
  expect(listUnmaterialisedEntries(spend, 'a').map((entry) => entry.intent_id)).toEqual(['charged']);
});

// The last two columns are the ledger row and the intent's own charge. They differ only in the
// third case: the ledger holds the estimate of 600 so that the money stays counted, while the
// intent's null says that the charge isn't known. The second case shows that a charge isn't cut to
// the estimate.
test.each([
  ['nothing was accepted', 0, false, { status: 'error', actual_micros: 0 }, 0],
  ['the charge is known', 250_000, false, { status: 'settled', actual_micros: 250_000 }, 250_000],
  ['the charge stays in doubt', 0, true, { status: 'ambiguous', actual_micros: 600 }, null],
])('an interrupted intent is reconciled when %s', (_, charge, keepLedgerEstimate, row, actual) => {
  const spend = spendStore();
  planIntent(spend, 'intent-1');
  const id = reserveSpend(spend, { ...paid, intentId: 'intent-1' });
  settleReconciledIntent(spend, 'intent-1', charge, 'looked up', { keepLedgerEstimate });
  expect(getSpendLedgerRow(spend, id)).toMatchObject({ ...row, note: 'looked up' });
  expect(getDispatchIntent(spend, 'intent-1')).toMatchObject({ state: 'reconciled', actual_micros: actual });
});

test('a result owed to two intents is claimed once for each', () => {
  const spend = spendStore();
  // Recorded in reverse, so that the order by intent id shows in the list.
  for (const intentId of ['intent-2', 'intent-1']) planIntent(spend, intentId);
  expect(countIntentEntries(spend, 'key')).toBe(2);
  expect(listUnmaterialisedEntries(spend, 'key')).toMatchObject([
    { intent_id: 'intent-1', site_uid: 'site-1', intent_state: 'planned', intent_context_json: '{}' },
    { intent_id: 'intent-2', context_json: '{"query":"key"}' },
  ]);
  expect(claimIntentEntry(spend, 'intent-1', 0, '2026-12-08T00:00:00Z')).toBe(true);
  // The update asks for an entry that nobody has claimed, so a second claim changes no row and the
  // first time stands.
  expect(claimIntentEntry(spend, 'intent-1', 0)).toBe(false);
  expect(listIntentEntries(spend, 'intent-1')[0]?.materialised_at).toBe('2026-12-08T00:00:00Z');
  // A rejected entry has no result to wait for, so it leaves the list without a claim.
  setIntentEntryOutcome(spend, 'intent-2', 0, 'rejected');
  expect(listUnmaterialisedEntries(spend, 'key')).toEqual([]);
});

test('an accepted entry keeps its context beside the charge, and waits for its task to be final', () => {
  const spend = spendStore();
  planIntent(spend, 'intent-1');
  acceptIntentEntry(spend, 'intent-1', 0, { micros: 1, source: 'estimate' });
  // Accepting again replaces the whole charge, here 1 by 599.5 rounded to 600, and leaves the
  // query beside it alone.
  acceptIntentEntry(spend, 'intent-1', 0, { micros: 599.5, source: 'provider' });
  const [entry] = listIntentEntries(spend, 'intent-1');
  expect(entry).toMatchObject({
    outcome: 'submitted',
    context_json: '{"query":"key","charge":{"micros":600,"source":"provider"}}',
  });
  // An accepted entry is listed only through its pending task, and none has been saved yet.
  expect(listMaterialisableEntries(spend)).toEqual([]);
  savePendingTask(spend, {
    cacheKey: 'key',
    namespace: 'serp_organic',
    taskId: 'task-1',
    endpointPost: '/post',
    endpointGet: '/get',
    paramsJson: '{}',
    receiptTtlDays: 30,
    estimatedMicros: 600,
    ttlDays: 7,
  });
  // The same task is taken through each status in turn. Nobody claims the entry, so it can be
  // listed again under every final status.
  const listed = (['submitted', 'ambiguous', 'completed', 'failed', 'expired'] as const).filter((status) => {
    markPendingStatus(spend, 'key', 1, status);
    return listMaterialisableEntries(spend).length === 1;
  });
  expect(listed).toEqual(['completed', 'failed', 'expired']);
});
