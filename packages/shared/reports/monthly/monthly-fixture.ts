/*
 * Supplies the data that the tests of the monthly report start from. The small builders each
 * return a complete object and spread `changes` over it last, so a test names only what matters to
 * it. monthlyData puts their results together into one report in which nearly every section has
 * something to print. The spread is shallow: a nested object that is passed in replaces the
 * default one whole.
 */
import type { ClientReportSearchWindow, ReportedRelease } from '../../daemon-registry/client-report.ts';
import type { EnquirySummary } from '../../daemon-registry/enquiry-summary.ts';
import type { MonthlyReport } from './monthly-paper.ts';

/** A plumber's November, with all that a report can hold. */
export function monthlyData(changes: Partial<MonthlyReport> = {}): MonthlyReport {
  // The figures add up: 38 genuine and 3 spam make 41, and none waits. As all 17 jobs have an
  // amount, the worth counts as final and reads $23,840.00 AUD.
  const current = enquiries({
    received: 41,
    qualified: 38,
    won: 17,
    spam: 3,
    wonValue: [{ currency: 'AUD', cents: 2_384_000, jobs: 17 }],
  });
  // The first release has evidence and so gets a proof with bars; the second is still waiting and
  // gets only its sentence. Passing `enquiries` replaces all three months, so a test that changes
  // one has to spread the others back in.
  return {
    siteName: 'Tidewell Plumbing',
    domain: 'tidewellplumbing.com.au',
    period: current.period,
    timeZoneSource: 'site',
    generatedAt: '2026-12-01T00:00:00Z',
    note: 'Emergency calls did the heavy lifting this month: 23 of the 41 enquiries came through the rewritten emergency page. In December we leave the hot water page alone until its result is in, and start on the Highton page.',
    enquiries: {
      current,
      previous: enquiries({ received: 34 }, 'October 2026'),
      lastYear: enquiries({ received: 26 }, 'November 2025'),
    },
    releases: [
      release({
        verdict: 'worked',
        evidence: {
          windowDays: 14,
          preStart: '2026-10-22',
          preEnd: '2026-11-04',
          postStart: '2026-11-06',
          postEnd: '2026-11-19',
          preClicks: 594,
          postClicks: 700,
        },
      }),
      release({ date: '2026-11-24', label: 'Hot water prices', verdict: 'waiting_gsc_lag' }),
    ],
    earlierReleases: [],
    timelineNotes: [{ date: '2026-11-12', text: 'Office phones down from 9 am to noon.' }],
    search: {
      current: searchWindow(1802),
      previous: searchWindow(1547, { label: 'October 2026', totalDays: 31, knownDays: 31 }),
      dataThrough: '2026-11-30',
      note: null,
    },
    ...changes,
  };
}

/**
 * Zero, not null, is the default for the counts: a month that was counted in full and had no
 * enquiries. Tests pass null for what isn't known.
 */
export function enquiries(changes: Partial<EnquirySummary>, label = 'November 2026'): EnquirySummary {
  return {
    period: { kind: 'month', start: null, end: null, timeZone: 'Australia/Melbourne', label },
    timeZoneSource: 'site',
    status: 'counted',
    coverage: 'full',
    trackedFrom: '2025-01-01',
    countedThrough: '2026-12-01',
    received: 0,
    qualified: 0,
    won: 0,
    lost: 0,
    awaitingVerdict: 0,
    spam: 0,
    excludedTests: 0,
    excludedDuplicates: 0,
    wonValue: [],
    wonWithoutValue: 0,
    note: null,
    asOf: null,
    rulesVersion: '1',
    ...changes,
  };
}

/**
 * The notes are there to be looked for: the client's file must not contain them.
 */
export function release(changes: Partial<ReportedRelease> = {}): ReportedRelease {
  return {
    date: '2026-11-05',
    label: 'Emergency page rewrite',
    notes: 'Asked for by Sam. Their old text ranked for nothing.',
    verdict: null,
    readyDate: null,
    evidence: null,
    ...changes,
  };
}

/**
 * Clicks have no default, so each caller decides between a number and null for unknown.
 */
export function searchWindow(
  clicks: number | null,
  changes: Partial<ClientReportSearchWindow> = {},
): ClientReportSearchWindow {
  // All 30 days are known, which keeps the "of 30 days" remark out of the cell until a test lowers
  // knownDays.
  return {
    label: 'November 2026',
    start: '2026-11-01',
    end: '2026-11-30',
    clicks,
    impressions: null,
    knownDays: 30,
    totalDays: 30,
    ...changes,
  };
}
