/*
 * Checks how enquiries are stored and changed along two paths: entered or judged by the owner, and
 * brought by a sync under an external id. Much of it is about which verdict wins when both paths
 * give one, and which times, values and currencies survive a second write. Each test opens its own
 * store and runs at a fixed clock, so stored times can be compared with the three constants, which
 * lie in the order EARLIER, NOW, LATER.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  type LeadReceiptRow,
  listAllLeadReceipts,
  listLeadReceipts,
  type SyncedLeadReceipt,
  updateLeadVerdict,
  upsertLeadReceipt,
  upsertLeadReceiptByExternalId,
} from './lead-receipts.ts';

const EARLIER = '2026-03-01T00:00:00Z';
const NOW = '2026-03-08T00:00:00Z';
const LATER = '2026-03-09T00:00:00Z';

// Only Date is replaced, so real timers keep running while the times that the store takes from the
// clock equal NOW until a test moves it.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(NOW) });
});
afterEach(() => vi.useRealTimers());

test('an enquiry entered again takes every field anew but its times', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  // The value is fractional on purpose: 990.5 cents is stored as 991.
  const first = upsertLeadReceipt(store, {
    siteUid,
    receivedAt: EARLIER,
    channel: 'phone_call',
    sourcePage: '/contact',
    jobValueCents: 990.5,
    currencyCode: 'NZD',
  });
  expect(first).toMatchObject({
    channel: 'phone_call',
    client_verdict: 'pending',
    job_value_cents: 991,
    verdict_updated_at: null,
  });
  const qualified = updateLeadVerdict(store, first.id, 'qualified');
  // The same id leads to the conflict branch of the insert, which leaves received_at,
  // verdict_updated_at and qualified_at alone. LATER is therefore ignored, while the fields left
  // out here fall back to null, 'form' and 'AUD' instead of keeping their old content.
  const again = upsertLeadReceipt(store, { id: first.id, siteUid, receivedAt: LATER, clientVerdict: 'lost' });
  expect(again).toEqual({
    ...qualified,
    channel: 'form',
    source_page: null,
    client_verdict: 'lost',
    job_value_cents: null,
    currency_code: 'AUD',
  });
});

test('won and lost keep a qualification, pending and spam end it', () => {
  const store = workspaceStore();
  // Zero is a real value, not a missing one, and has to survive the verdicts below that bring no
  // value.
  const { id } = upsertLeadReceipt(store, { siteUid: siteIn(store), jobValueCents: 0 });
  updateLeadVerdict(store, id, 'qualified');
  vi.setSystemTime(LATER);
  // Qualifying is stored as pending plus qualified_at. A second time keeps the first qualified_at,
  // NOW, and only moves verdict_updated_at on to LATER.
  expect(updateLeadVerdict(store, id, 'qualified')).toMatchObject({
    client_verdict: 'pending',
    qualified_at: NOW,
    verdict_updated_at: LATER,
    job_value_cents: 0,
  });
  expect(updateLeadVerdict(store, id, 'won', 45_000)).toMatchObject({
    client_verdict: 'won',
    qualified_at: NOW,
    job_value_cents: 45_000,
  });
  // Spam clears qualified_at, but the 45,000 from the won verdict stays because no new value is
  // given.
  expect(updateLeadVerdict(store, id, 'spam')).toMatchObject({ qualified_at: null, job_value_cents: 45_000 });
  expect(updateLeadVerdict(store, 'lead_none', 'won')).toBeNull();
});

test('enquiries are listed newest first, or all from the oldest', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  // The enquiries b and a arrive at the same instant and are inserted in that order, so the full
  // list can only give a before b by sorting on the id as well.
  const [b, a, c] = [EARLIER, EARLIER, LATER].map((receivedAt, index) =>
    upsertLeadReceipt(store, { id: `lead_${'bac'[index]}`, siteUid, receivedAt }),
  );
  expect(listLeadReceipts(store, siteUid, 1)).toEqual([c]);
  expect(listAllLeadReceipts(store, siteUid)).toEqual([a, b, c]);
});

/**
 * One case in three steps: `stored` goes into a first sync, `owner` is an optional verdict given
 * after it, and `sync` is the second sync, whose result must contain `expected`.
 */
interface SyncCase {
  name: string;
  stored?: Partial<SyncedLeadReceipt>;
  owner?: Parameters<typeof updateLeadVerdict>[2];
  sync: Partial<SyncedLeadReceipt>;
  expected: Partial<LeadReceiptRow>;
}

/**
 * An owner's verdict is always timed NOW here, so a synced one needs a later time to replace won.
 * Times are compared as instants, not as text: 10:00 at +10:00 is midnight UTC, equal to NOW and
 * so not later, although its text sorts after it. Over an enquiry that is still pending, which
 * includes a qualified one, a verdict without a time is enough. A value and its currency move
 * together: with 0 cents stored and no verdict, neither 900 nor NZD is taken.
 */
const SYNCS: SyncCase[] = [
  {
    name: 'a verdict without a time over a pending enquiry counts from now',
    sync: { clientVerdict: 'won' },
    expected: { client_verdict: 'won', verdict_updated_at: NOW },
  },
  {
    name: "a verdict older than the owner's is not taken",
    owner: 'won',
    sync: { clientVerdict: 'lost', verdictUpdatedAt: EARLIER, jobValueCents: 500 },
    expected: { client_verdict: 'won', verdict_updated_at: NOW, job_value_cents: 500 },
  },
  {
    name: "a verdict of the same instant as the owner's is not taken",
    owner: 'won',
    sync: { clientVerdict: 'lost', verdictUpdatedAt: '2026-03-08T10:00:00+10:00' },
    expected: { client_verdict: 'won' },
  },
  {
    name: "a verdict later than the owner's is taken",
    owner: 'won',
    sync: { clientVerdict: 'lost', verdictUpdatedAt: LATER },
    expected: { client_verdict: 'lost', verdict_updated_at: LATER },
  },
  {
    name: "a verdict without a time never replaces the owner's",
    owner: 'won',
    sync: { clientVerdict: 'lost' },
    expected: { client_verdict: 'won', verdict_updated_at: NOW },
  },
  {
    name: 'a time that cannot be read is never later',
    owner: 'won',
    sync: { clientVerdict: 'lost', verdictUpdatedAt: 'yesterday' },
    expected: { client_verdict: 'won', verdict_updated_at: NOW },
  },
  {
    name: 'pending is never taken',
    owner: 'won',
    sync: { clientVerdict: 'pending', verdictUpdatedAt: LATER },
    expected: { client_verdict: 'won', verdict_updated_at: NOW },
  },
  {
    name: 'spam ends a qualification',
    owner: 'qualified',
    sync: { clientVerdict: 'spam' },
    expected: { client_verdict: 'spam', qualified_at: null },
  },
  {
    name: 'won keeps a qualification',
    owner: 'qualified',
    sync: { clientVerdict: 'won' },
    expected: { client_verdict: 'won', qualified_at: NOW },
  },
  {
    name: 'what the sync leaves out stays',
    stored: { sourcePage: '/contact', channel: 'gbp_message', jobValueCents: 900, forwardOutcome: 'failed' },
    sync: { clientVerdict: 'won', forwardOutcome: 'delivered' },
    expected: {
      source_page: '/contact',
      channel: 'gbp_message',
      job_value_cents: 900,
      forward_outcome: 'delivered',
    },
  },
  {
    name: 'a value is not replaced without a verdict',
    stored: { jobValueCents: 0 },
    sync: { jobValueCents: 900, currencyCode: 'NZD' },
    expected: { job_value_cents: 0, currency_code: 'AUD' },
  },
  {
    name: 'a first value brings its currency',
    sync: { jobValueCents: 900, currencyCode: 'NZD' },
    expected: { job_value_cents: 900, currency_code: 'NZD' },
  },
  {
    name: 'a verdict without a value leaves the stored one in its currency',
    stored: { jobValueCents: 900, forwardOutcome: 'failed' },
    sync: { clientVerdict: 'won', currencyCode: 'NZD' },
    expected: { job_value_cents: 900, currency_code: 'AUD', forward_outcome: 'failed' },
  },
];

test.each(SYNCS)('sync: $name', ({ stored, owner, sync, expected }) => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const first = upsertLeadReceiptByExternalId(store, { siteUid, externalId: 'enquiry-1', ...stored });
  if (owner) updateLeadVerdict(store, first.id, owner);
  // The spaces around the id are trimmed before the lookup, so this must find the first enquiry
  // and not add a second one.
  const second = upsertLeadReceiptByExternalId(store, { siteUid, externalId: ' enquiry-1 ', ...sync });
  expect(second).toMatchObject({ id: first.id, received_at: first.received_at, ...expected });
  // A single row shows that the sync updated the enquiry in place.
  expect(listAllLeadReceipts(store, siteUid)).toEqual([second]);
});

// For a new enquiry, leaving the verdict's time out differs from giving null: left out, a decided
// verdict gets the current time, while null is stored as it is.
test.each([
  ['a verdict is timed now', { clientVerdict: 'won' }, NOW],
  ['a verdict keeps its time', { clientVerdict: 'won', verdictUpdatedAt: EARLIER }, EARLIER],
  ['a time given as unknown stays unknown', { clientVerdict: 'won', verdictUpdatedAt: null }, null],
  ['pending has no time', { clientVerdict: 'pending' }, null],
] as const)('a new enquiry from the sync: %s', (_, sync, verdictUpdatedAt) => {
  const store = workspaceStore();
  const lead = upsertLeadReceiptByExternalId(store, { siteUid: siteIn(store), externalId: 'x', ...sync });
  expect(lead).toMatchObject({ verdict_updated_at: verdictUpdatedAt, received_at: NOW });
});

test('a synced enquiry needs an id', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  // The id is trimmed before it is checked, so blanks alone count as empty, and the error comes
  // before anything is written.
  expect(() => upsertLeadReceiptByExternalId(store, { siteUid, externalId: '  ' })).toThrow(
    'Lead receipt externalId must be non-empty.',
  );
  expect(listAllLeadReceipts(store, siteUid)).toEqual([]);
});
