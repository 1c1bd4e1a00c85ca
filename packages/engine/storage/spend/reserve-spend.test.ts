/*
 * Tests the gate that sets money aside before a paid request: which sums pass the daily, run and
 * site caps, what a refusal leaves in the ledger, and how a dispatch intent is tied to its money.
 * Most cap cases start from a day with 1,000 micros left under the default cap of 1,000,000, so
 * that one micro decides the outcome. The last test lets separate processes compete for one
 * database file, since the caps must also hold between them.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { isoUtcNow, utcDay } from '#shared/stored-time.ts';
import { planIntent, spendStore } from '#test/support/spend-store.ts';
import type { DfsStore } from './dfs-store.ts';
import { getDispatchIntent } from './dispatch-intents.ts';
import { reserveSpend, type SpendRequest } from './reserve-spend.ts';
import {
  getSpendLedgerRow,
  insertHistoricalLedgerRow,
  listSpendLedger,
  settleSpend,
} from './spend-ledger.ts';
import { todaySpendMicros } from './spend-sums.ts';

const request = { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 1000 };

/** A workspace that spent 999,000 micros today, all of it for one site. */
function nearlySpent(): DfsStore {
  const spend = spendStore();
  // Reserved at 1,000 micros but settled at 999,000: the settled charge is what counts against the
  // caps from here on.
  settleSpend(spend, reserveSpend(spend, { ...request, siteUid: 'site-1' }), 999_000);
  return spend;
}

// Reaching a cap is allowed, only passing it is not: 999,000 + 1,000 equals the daily cap, and
// 499,000 + 1,000 the run cap. An empty siteUid counts as no site, so even a site cap of 0 isn't
// tested.
test.each<[string, Partial<SpendRequest>]>([
  ['exactly up to the daily cap', {}],
  ['exactly up to the run cap', { runSpentMicros: 499_000 }],
  ['exactly up to the site cap', { siteUid: 'site-1', monthlySiteCapMicros: 1_000_000 }],
  ['for a site without a cap', { siteUid: 'site-1', monthlySiteCapMicros: null }],
  ['under a site cap, for no site', { siteUid: '', monthlySiteCapMicros: 0 }],
  [
    'for nothing under caps of nothing',
    { estimatedMicros: 0, runCapMicros: 0, siteUid: 'new', monthlySiteCapMicros: 0 },
  ],
])('money is set aside %s', (_, differing) => {
  const spend = nearlySpent();
  const id = reserveSpend(spend, { ...request, note: 'why', ...differing });
  expect(getSpendLedgerRow(spend, id)).toMatchObject({ status: 'reserved', actual_micros: 0, note: 'why' });
});

// The daily case would break the run cap of 0 as well, which shows that the day is tested first.
// In the last case 999,000 + 0 is still more than 998,999, so a free request is refused too.
test.each<[string, Partial<SpendRequest>, string, string, object]>([
  [
    'the daily cap, before any other',
    { estimatedMicros: 1001, runCapMicros: 0 },
    'daily cap 1000000 micros exceeded (used 999000)',
    'Refused /v3/serp: daily spend 999000 + est 1001 micros exceeds daily cap 1000000 micros.',
    { todayUsedMicros: 999_000, estimatedMicros: 1001, dailyCapMicros: 1_000_000 },
  ],
  [
    'the run cap',
    { runSpentMicros: 499_001 },
    'run cap 500000 micros exceeded (run used 499001)',
    'Refused /v3/serp: run spend 499001 + est 1000 micros exceeds run cap 500000 micros.',
    { runSpentMicros: 499_001, estimatedMicros: 1000, runCapMicros: 500_000 },
  ],
  [
    'a site cap of nothing',
    { siteUid: 'new', monthlySiteCapMicros: 0 },
    'monthly site cap 0 micros exceeded (used 0)',
    'Refused /v3/serp: site monthly spend 0 + est 1000 micros exceeds site cap 0 micros.',
    { siteMonthUsedMicros: 0, estimatedMicros: 1000, monthlySiteCapMicros: 0 },
  ],
  [
    'a daily cap already overrun, even for nothing',
    { estimatedMicros: 0, dailyCapMicros: 998_999 },
    'daily cap 998999 micros exceeded (used 999000)',
    'Refused /v3/serp: daily spend 999000 + est 0 micros exceeds daily cap 998999 micros.',
    {},
  ],
])('a request is refused by %s, and the refusal kept', (_, differing, note, message, details) => {
  const spend = nearlySpent();
  const refused = { ...request, ...differing };
  expect(() => reserveSpend(spend, refused)).toThrow(
    expect.objectContaining({ code: 'spend_cap', message, details: expect.objectContaining(details) }),
  );
  const { estimatedMicros, siteUid = null } = refused;
  // The ledger lists its newest row first, so a limit of 1 picks the refusal just recorded.
  expect(listSpendLedger(spend, { limit: 1 })).toMatchObject([
    { status: 'refused', estimated_micros: estimatedMicros, actual_micros: 0, site_uid: siteUid, note },
  ]);
  // The refused estimate must not count as spent, or refusals would use up the day's cap.
  expect(todaySpendMicros(spend)).toBe(999_000);
});

test.each(['estimatedMicros', 'dailyCapMicros', 'runCapMicros', 'runSpentMicros', 'monthlySiteCapMicros'])(
  '%s that is no number is refused, and nothing recorded',
  (field) => {
    const spend = spendStore();
    // 2 ** 53 is the first whole number past the safe integer range, where sums of micros would
    // stop being exact. The amounts are checked before the transaction begins, hence the empty
    // ledger.
    for (const value of [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, 2 ** 53]) {
      expect(() => reserveSpend(spend, { ...request, siteUid: 'site-1', [field]: value })).toThrow(
        expect.objectContaining({ code: 'invalid_input' }),
      );
    }
    expect(listSpendLedger(spend)).toEqual([]);
  },
);

test('an estimate is set aside as whole micros, halves up and never below 0', () => {
  const spend = spendStore();
  const set = [12.5, -7].map((estimatedMicros) => reserveSpend(spend, { ...request, estimatedMicros }));
  expect(set.map((id) => getSpendLedgerRow(spend, id)?.estimated_micros)).toEqual([13, 0]);
});

test('an imported charge counts for its site, not for the day', () => {
  const spend = spendStore();
  // The row is dated today and is five times the default daily cap, so the last request of this
  // test could not pass if imports counted for the day.
  insertHistoricalLedgerRow(spend, {
    tsUtc: isoUtcNow(),
    dayUtc: utcDay(),
    siteUid: 'site-1',
    command: 'serp',
    endpoint: '/v3/serp',
    cacheKey: null,
    taskId: null,
    estimatedMicros: 0,
    actualMicros: 5_000_000,
    note: null,
  });
  const capped = { ...request, siteUid: 'site-1', monthlySiteCapMicros: 5_000_000 };
  // The import fills the site's cap exactly; another 1,000 micros go over it.
  expect(() => reserveSpend(spend, capped)).toThrow('site monthly spend 5000000');
  reserveSpend(spend, { ...request, siteUid: 'site-1' });
});

test('a planned intent is reserved with its money, once', () => {
  const spend = spendStore();
  planIntent(spend, 'intent-1');
  const forIntent = { ...request, intentId: 'intent-1' };
  // A refusal returns before the intent is touched, so the intent stays planned and can be tried
  // again.
  expect(() => reserveSpend(spend, { ...forIntent, dailyCapMicros: 0 })).toThrow('daily cap');
  expect(getDispatchIntent(spend, 'intent-1')?.state).toBe('planned');

  const id = reserveSpend(spend, forIntent);
  expect(getDispatchIntent(spend, 'intent-1')).toMatchObject({ state: 'reserved', ledger_id: id });

  // The ledger row is inserted before the intent is found to be taken. The error rolls that row
  // back, which is why the list below holds two rows and not three.
  expect(() => reserveSpend(spend, forIntent)).toThrow(
    'Dispatch intent intent-1 is not recorded as planned; nothing was reserved.',
  );
  expect(getDispatchIntent(spend, 'intent-1')?.ledger_id).toBe(id);
  expect(listSpendLedger(spend).map((row) => row.status)).toEqual(['reserved', 'refused']);
});

/**
 * Opens the store first, reports that it is ready and then waits for input, so that startup time
 * doesn't spread the reservations out. It ends by printing either "reserved" or the error's code.
 */
const RESERVING_PROCESS = `
  import { once } from 'node:events';
  import { DfsStore } from '#engine/storage/spend/dfs-store.ts';
  import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
  const spend = new DfsStore(process.argv[1]);
  console.log('ready');
  await once(process.stdin, 'data');
  try {
    reserveSpend(spend, { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 90_000 });
    console.log('reserved');
  } catch (error) {
    console.log(error.code);
  }
  process.exit();
`;

// Twenty requests of 90,000 micros would cost 1,800,000. Eleven make 990,000 and a twelfth would
// make 1,080,000, so nine must be refused whatever order they come in.
test('twenty processes reserving at once never go over the daily cap together', async () => {
  const spend = spendStore();
  const children = Array.from({ length: 20 }, () =>
    spawn(process.execPath, ['--input-type=module', '-e', RESERVING_PROCESS, spend.db.location()!], {
      stdio: ['pipe', 'pipe', 'inherit'],
    }),
  );
  // Waiting for "readable" doesn't consume the output, so "ready" is still part of the text
  // collected below.
  await Promise.all(children.map((child) => once(child.stdout, 'readable')));
  // Not awaited yet: the children print their result only after the go signal, so waiting here
  // would never end.
  const answers = Promise.all(children.map((child) => text(child.stdout)));
  for (const child of children) child.stdin.end('go');
  // The output also holds the "ready" line; only the last line tells the outcome.
  const counts = Object.groupBy(await answers, (answer) => answer.trim().split('\n').at(-1)!);
  expect([counts.reserved?.length, counts.spend_cap?.length]).toEqual([11, 9]);
  expect(todaySpendMicros(spend)).toBe(990_000);
});
