import type { CountedReceipt } from '#engine/storage/workspace/lead-receipts.ts';
import { dayIn } from '#shared/calendar-day.ts';
import type {
  EnquiryPeriod,
  EnquirySummary,
  EnquiryValue,
  TimeZoneSource,
} from '#shared/daemon-registry/enquiry-summary.ts';
import { plainDate } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type CountedDays, instantsOf } from './enquiry-periods.ts';

/** Changes with the rules, so that figures counted by different ones can be told apart. */
export const RULES_VERSION = '1';

export const COUNTING_RULES = [
  "An enquiry counts on the day it arrived, by the clocks of the site's time zone.",
  'Spam is counted apart and is no part of what was received.',
  'Qualified are the enquiries that you marked as genuine, also when they were won or lost later, and all that were won.',
  'An enquiry is a test, and left out, when its reference begins with the word “test”, or its source or campaign is “test”.',
  'Enquiries with the same reference are one: the one with an outcome counts, or else the first. The others are left out as duplicates.',
  'Won values are added up for each currency by itself.',
];

/** What is known of a site's enquiries, and since when. */
export interface KnownEnquiries {
  /**
   * Reads those of some time, oldest first, with all that could be the same ones. What a first sync has brought is among
   * them once it has ended.
   */
  receiptsIn: (time: ReturnType<typeof instantsOf>) => readonly CountedReceipt[];
  /** When the first and the last arrived. */
  received: { first: string | null; last: string | null };
  /** When a Worker was first set up for the site. */
  setUpAt: string | null;
  syncedAt: string | null;
  timeZoneSource: TimeZoneSource;
}

type Uncounted = Exclude<EnquirySummary['status'], 'counted'>;

export function countEnquiries(known: KnownEnquiries, period: EnquiryPeriod, today: string): EnquirySummary {
  const { syncedAt, timeZoneSource } = known;
  const { timeZone } = period;
  const { from, to } = instantsOf(period);
  const { trackedFrom, trackedTo } = trackedTime(known);
  const about = { period, timeZoneSource, trackedFrom, asOf: syncedAt, rulesVersion: RULES_VERSION };
  const day = (at: string) => plainDate(at, { timeZone });

  if (trackedFrom === null) return uncounted('not_set_up', 'Enquiries are not set up for this site.');
  if (trackedTo === null) return uncounted('not_synced', 'The enquiries have not been fetched in full yet.');
  if (to <= Date.parse(trackedFrom)) {
    return uncounted('before_tracking', `Enquiries have been counted only since ${day(trackedFrom)}.`);
  }
  if (Date.parse(trackedTo) < from) {
    return uncounted('not_synced', `No enquiries have been fetched since ${day(trackedTo)}.`);
  }

  const receipts = known.receiptsIn({ from, to });
  const kept = keptOfSameReference(receipts);
  const inPeriod = receipts.filter(({ received_at }) => {
    const at = Date.parse(received_at);
    return at >= from && at < to;
  });
  const tests = inPeriod.filter(isTest);
  const counted = inPeriod.filter((receipt) => kept.has(receipt));
  const genuine = counted.filter(isGenuine);
  const won = genuine.filter(({ client_verdict }) => client_verdict === 'won');

  // Today isn't over: a sync of today has all of it that there is.
  const { from: todayFrom } = instantsOf({ ...period, start: today, end: today });
  const isLate = Date.parse(trackedFrom) > from;
  const endsEarly = Date.parse(trackedTo) < Math.min(to, todayFrom);
  const gaps = [isLate && `from ${day(trackedFrom)}`, endsEarly && `up to ${day(trackedTo)}`].filter(Boolean);
  const isAllTime = period.kind === 'all';
  return {
    ...about,
    status: 'counted',
    coverage: isAllTime ? null : gaps.length > 0 ? 'partial' : 'full',
    countedThrough: Date.parse(trackedTo) < to ? trackedTo : isoUtcNow(new Date(to - 1000)),
    received: genuine.length,
    qualified: genuine.filter((receipt) => receipt.qualified_at !== null || receipt.client_verdict === 'won')
      .length,
    won: won.length,
    lost: genuine.filter(({ client_verdict }) => client_verdict === 'lost').length,
    awaitingVerdict: genuine.filter((receipt) => outcomeOf(receipt) === 'pending').length,
    spam: counted.length - genuine.length,
    excludedTests: tests.length,
    excludedDuplicates: inPeriod.length - tests.length - counted.length,
    wonValue: valueByCurrency(won),
    wonWithoutValue: won.filter(({ job_value_cents }) => job_value_cents === null).length,
    note: isAllTime || gaps.length === 0 ? null : `Counted only ${gaps.join(' and ')}.`,
  };

  function uncounted(status: Uncounted, note: string): EnquirySummary {
    return {
      ...about,
      status,
      coverage: null,
      countedThrough: null,
      received: null,
      qualified: null,
      won: null,
      lost: null,
      awaitingVerdict: null,
      spam: null,
      excludedTests: null,
      excludedDuplicates: null,
      wonValue: [],
      wonWithoutValue: null,
      note,
    };
  }
}

/** Looks up how many enquiries came in on one of some days, by the same rules. Null for a day on which nobody counted. */
export function enquiriesByDay(known: KnownEnquiries, days: CountedDays): (date: string) => number | null {
  const { trackedFrom, trackedTo } = trackedTime(known);
  if (trackedFrom === null || trackedTo === null) return () => null;
  const { timeZone } = days;
  const dayOf = (at: string) => dayIn(timeZone, new Date(at));
  const [first, last] = [dayOf(trackedFrom), dayOf(trackedTo)];
  const receipts = known.receiptsIn(instantsOf(days));
  const genuine = [...keptOfSameReference(receipts)].filter(isGenuine);
  // Looking up the day of each would take longer than everything else.
  const times = genuine.map(({ received_at }) => Date.parse(received_at)).sort((a, b) => a - b);
  return (date) => {
    if (date < first || date > last) return null;
    const { from, to } = instantsOf({ start: date, end: date, timeZone });
    return countBefore(times, to) - countBefore(times, from);
  };
}

/** How many of some numbers, the lowest first, are below a limit. */
function countBefore(numbers: readonly number[], limit: number): number {
  let [from, to] = [0, numbers.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (numbers[middle]! < limit) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** From when to when enquiries were counted. */
function trackedTime({ received, setUpAt, syncedAt }: KnownEnquiries) {
  const starts = [setUpAt, received.first].filter((at) => at !== null);
  return {
    trackedFrom: starts.toSorted()[0] ?? null,
    // Enquiries that no sync brought tell at least that they were counted until then.
    trackedTo: syncedAt ?? received.last,
  };
}

function isGenuine({ client_verdict }: CountedReceipt): boolean {
  return client_verdict !== 'spam';
}

function isTest({ lead_reference, utm_source, utm_campaign }: CountedReceipt): boolean {
  return (
    /^\s*test(?!\p{L})/iu.test(lead_reference ?? '') ||
    [utm_source, utm_campaign].some((name) => name?.trim().toLowerCase() === 'test')
  );
}

const BY_OUTCOME = ['won', 'lost', 'qualified', 'pending', 'spam'] as const;

/** Those that count: no tests, and of each reference the one that came furthest. */
function keptOfSameReference(receipts: readonly CountedReceipt[]): Set<CountedReceipt> {
  const kept = new Map<string, CountedReceipt>();
  for (const receipt of receipts) {
    if (isTest(receipt)) continue;
    const reference = receipt.lead_reference?.trim().toLowerCase();
    // An id is never the same as another's reference by chance.
    const key = reference ? `reference ${reference}` : `id ${receipt.id}`;
    const other = kept.get(key);
    if (!other || rank(receipt) < rank(other)) kept.set(key, receipt);
  }
  return new Set(kept.values());
}

function rank(receipt: CountedReceipt): number {
  return BY_OUTCOME.indexOf(outcomeOf(receipt));
}

function outcomeOf({ client_verdict, qualified_at }: CountedReceipt): (typeof BY_OUTCOME)[number] {
  return client_verdict === 'pending' && qualified_at !== null ? 'qualified' : client_verdict;
}

function valueByCurrency(won: readonly CountedReceipt[]): EnquiryValue[] {
  const values = new Map<string, EnquiryValue>();
  for (const { job_value_cents: cents, currency_code: currency } of won) {
    if (cents === null) continue;
    const value = values.getOrInsertComputed(currency, () => ({ currency, cents: 0, jobs: 0 }));
    value.cents += cents;
    value.jobs += 1;
  }
  return [...values.values()].toSorted((one, other) => one.currency.localeCompare(other.currency));
}
