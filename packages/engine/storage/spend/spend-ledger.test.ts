import { expect, onTestFinished, test, vi } from 'vitest';
import { planIntent, spendStore } from '#test/support/spend-store.ts';
import type { DfsStore } from './dfs-store.ts';
import { markIntentDispatched } from './dispatch-intents.ts';
import { reserveSpend } from './reserve-spend.ts';
import { clearSpendEstimate, listOrphanReservations, listSpendEstimates } from './spend-estimates.ts';
import {
  getSpendLedgerRow,
  insertHistoricalLedgerRow,
  listSpendLedger,
  markLedgerEstimate,
  settleReservation,
  settleSpend,
} from './spend-ledger.ts';
import { spendSummary } from './spend-summary.ts';
import { siteMonthSpendMicros, todaySpendMicros } from './spend-sums.ts';

function reserve(spend: DfsStore, estimatedMicros = 600, siteUid: string | null = null): number {
  return reserveSpend(spend, { command: 'serp', endpoint: '/v3/serp', estimatedMicros, siteUid });
}

test('a reservation is settled or held at its estimate once', () => {
  const spend = spendStore();
  const [settled, held] = [reserve(spend), reserve(spend)];
  expect(settleReservation(spend, settled, 499.5, `€${'x'.repeat(400)}`)).toBe(true);
  expect(markLedgerEstimate(spend, held, 'Estimate: no answer')).toBe(true);
  const rows = listSpendLedger(spend);
  expect(rows).toMatchObject([
    { status: 'ambiguous', actual_micros: 600, note: 'Estimate: no answer' },
    { status: 'settled', actual_micros: 500, note: `€${'x'.repeat(299)}` },
  ]);
  for (const id of [settled, held, 99]) {
    expect(settleReservation(spend, id, 1, 'again')).toBe(false);
    expect(markLedgerEstimate(spend, id, 'again')).toBe(false);
  }
  expect(listSpendLedger(spend)).toEqual(rows);
});

test('settling keeps the task id and note that are not given, and refuses an amount that is no number', () => {
  const spend = spendStore();
  const id = reserve(spend);
  settleSpend(spend, id, 500, { taskId: 'task-1', note: 'first' });
  settleSpend(spend, id, 400, { status: 'error' });
  const row = getSpendLedgerRow(spend, id);
  expect(row).toMatchObject({ status: 'error', actual_micros: 400, task_id: 'task-1', note: 'first' });
  expect(() => settleSpend(spend, id, Number.NaN)).toThrow(
    expect.objectContaining({ code: 'invalid_input' }),
  );
  expect(getSpendLedgerRow(spend, id)).toEqual(row);
});

test('each row counts by its state, to the day it was reserved', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T23:59:59Z') });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const spend = spendStore();
  const [settled, held, released] = [1, 20, 300].map((micros) => reserve(spend, micros, 'site-1'));
  reserve(spend, 4000);
  insertHistoricalLedgerRow(spend, {
    tsUtc: '2026-12-31T08:00:00Z',
    dayUtc: '2026-12-31',
    siteUid: 'site-1',
    command: 'serp',
    endpoint: '/v3/serp',
    cacheKey: null,
    taskId: null,
    estimatedMicros: 0,
    actualMicros: 50_000,
    note: null,
  });
  vi.setSystemTime('2027-01-01T00:00:01Z');
  settleSpend(spend, settled!, 7);
  markLedgerEstimate(spend, held!, '');
  settleSpend(spend, released!, 0, { status: 'error' });

  expect(todaySpendMicros(spend)).toBe(0);
  expect(todaySpendMicros(spend, '2026-12-31')).toBe(4027);
  expect(todaySpendMicros(spend, '2026-12-31', { includeImported: true })).toBe(54_027);
  expect(siteMonthSpendMicros(spend, 'site-1', '2026-12')).toBe(50_027);
  expect(siteMonthSpendMicros(spend, 'site-1', '2026-12', { includeImported: false })).toBe(27);
  vi.setSystemTime('2026-12-31T23:59:59Z');
  expect(spendSummary(spend, 4000)).toEqual({
    day_utc: '2026-12-31',
    month_utc: '2026-12',
    today_micros: 4027,
    daily_cap_micros: 4000,
    daily_headroom_micros: 0,
    month_total_micros: 54_027,
    pending_tasks: 0,
    ambiguous_tasks: 0,
    cached_entries: 0,
    cached_keywords: 0,
  });
});

test('the ledger is listed newest first, by the filters that are given', () => {
  const spend = spendStore();
  const [first, second, third] = ['site-1', 'site-2', 'site-1'].map((siteUid) => reserve(spend, 1, siteUid));
  const ids = (filter: object) => listSpendLedger(spend, filter).map((row) => row.id);
  expect(ids({})).toEqual([third, second, first]);
  expect(ids({ siteUid: 'site-1', dayUtc: '' })).toEqual([third, first]);
  expect(ids({ monthUtc: '2001-01' })).toEqual([]);
  expect(ids({ limit: 0 })).toEqual([third]);
});

test('reservations that an open intent owns are no orphans', () => {
  const spend = spendStore();
  const orphan = reserve(spend);
  planIntent(spend, 'intent-1');
  reserveSpend(spend, { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 1, intentId: 'intent-1' });
  expect(listOrphanReservations(spend, '2999-01-01T00:00:00Z').map((row) => row.id)).toEqual([orphan]);
  expect(listOrphanReservations(spend, getSpendLedgerRow(spend, orphan)!.ts_utc)).toEqual([]);
});

test('a possible charge is cleared only once no open intent owns it', () => {
  const spend = spendStore();
  planIntent(spend, 'intent-1');
  const paid = { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 600, intentId: 'intent-1' };
  const id = reserveSpend(spend, paid);
  expect(clearSpendEstimate(spend, id, 'not a possible charge')).toBe(false);
  markLedgerEstimate(spend, id, 'Estimate: no answer');
  markIntentDispatched(spend, 'intent-1', { actualMicros: null, entryOutcomes: ['ambiguous'] });
  expect(listSpendEstimates(spend)).toMatchObject([{ id, waiting_for_pickup: 1 }]);
  expect(clearSpendEstimate(spend, id, 'too early')).toBe(false);

  markIntentDispatched(spend, 'intent-1', { actualMicros: null, entryOutcomes: ['rejected'] });
  expect(listSpendEstimates(spend)).toMatchObject([{ id, waiting_for_pickup: 0 }]);
  expect(clearSpendEstimate(spend, id, 'cleared')).toBe(true);
  expect(getSpendLedgerRow(spend, id)).toMatchObject({ status: 'error', actual_micros: 0, note: 'cleared' });
});
