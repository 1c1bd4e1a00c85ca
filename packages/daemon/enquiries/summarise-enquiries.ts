/*
 * Answers questions about a site's enquiries: a period beside earlier ones, totals by verdict,
 * recent counts for all sites and a lookup by day. Each begins with enquiriesOf, which gathers the
 * time zone, today's date and what is known of the source; the receipts themselves are read only
 * when a count asks for its time range. A damaged source setting fails the two summaries, while
 * the recent and daily figures give null instead.
 */
import { listCountedReceipts, receivedBetween } from '#engine/storage/workspace/lead-receipts.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { dayIn } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { EnquirySummaryResult } from '#shared/daemon-registry/enquiry-summary.ts';
import type { LeadSummary } from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Period } from '#shared/history/periods.ts';
import { validZone } from '#shared/plain-date.ts';
import { workspaceTimeZone } from '../settings/workspace-time-zone.ts';
import { requireSite } from '../sites/require-site.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import {
  COUNTING_RULES,
  countEnquiries,
  enquiriesByDay,
  type KnownEnquiries,
  RULES_VERSION,
} from './count-enquiries.ts';
import { allTime, enquiryPeriods } from './enquiry-periods.ts';
import { enquirySource } from './enquiry-source.ts';

/** The enquiries of a period beside those of the period before and of a year earlier. */
export function summariseEnquiries(
  { workspace }: Pick<TaskStores, 'workspace'>,
  { siteUid, slug, ...asked }: DaemonInput<'enquiries.summary'>,
): EnquirySummaryResult {
  const site = requireSite(workspace, { siteUid, slug });
  const { known, timeZone, today } = enquiriesOf(workspace, site);
  // The dates of all three periods follow from the same today, so they stay comparable even if
  // midnight passes during the counting.
  const periods = enquiryPeriods(asked, today, timeZone);
  return {
    siteUid: site.site_uid,
    siteName: site.name,
    timeZone,
    timeZoneSource: known.timeZoneSource,
    today,
    current: countEnquiries(known, periods.current, today),
    previous: countEnquiries(known, periods.previous, today),
    lastYear: countEnquiries(known, periods.lastYear, today),
    rules: COUNTING_RULES,
    rulesVersion: RULES_VERSION,
  };
}

/** All enquiries of a site by their verdicts. */
export function summariseVerdicts(
  { workspace }: Pick<TaskStores, 'workspace'>,
  siteUid: string,
): LeadSummary {
  const { known, timeZone, today } = enquiriesOf(workspace, requireSite(workspace, { siteUid }));
  const enquiries = countEnquiries(known, allTime(timeZone), today);
  const { received, won, lost, spam, wonValue } = enquiries;
  // The counts are null together or not at all, so a received that isn't null vouches for the
  // others.
  const isCounted = received !== null;
  // Received leaves spam out, so the total adds it back: 10 received and 4 spam make 14. Pending
  // is what was neither won nor lost, qualified ones included: with 3 won and 2 lost it is 5.
  // Cents of different currencies are never added, so the single total is null unless exactly one
  // currency has won values.
  return {
    total: isCounted ? received + spam! : null,
    won,
    pending: isCounted ? received - won! - lost! : null,
    lost,
    spam,
    totalWonValueCents: wonValue.length === 1 ? wonValue[0]!.cents : null,
    currencyCode: wonValue[0]?.currency ?? 'AUD',
    wonValueByCurrency: wonValue,
    enquiries,
  };
}

/** How many enquiries each site had in its latest days, today among them. Null where nobody counted them. */
export function recentEnquiries({ workspace }: TaskStores, days: number): Map<string, number | null> {
  // Each site is guarded by itself, so one damaged setting makes that site null and leaves the
  // others their counts.
  const countOf = (site: SiteRow) =>
    unlessDamaged(() => {
      const { known, timeZone, today } = enquiriesOf(workspace, site);
      return countEnquiries(known, enquiryPeriods({ days }, today, timeZone).current, today).received;
    });
  return new Map(listSites(workspace).map((site) => [site.site_uid, countOf(site)]));
}

/** Looks up the enquiries of each day of a period; null where they are unknown. */
export function dailyEnquiries(
  workspace: WorkspaceStore,
  site: SiteRow,
  { startDate: start, endDate: end }: Period,
): (date: string) => number | null {
  // The receipts are read in here, before the lookup is returned. A read put off until the lookup
  // is called would fail outside the guard.
  const enquiriesOn = unlessDamaged(() => {
    const { known, timeZone } = enquiriesOf(workspace, site);
    return enquiriesByDay(known, { start, end, timeZone });
  });
  return enquiriesOn ?? (() => null);
}

/** Where enquiries are one figure among many, a damaged setting of theirs must not hide the others. Its own screen tells. */
function unlessDamaged<Result>(read: () => Result): Result | null {
  try {
    return read();
  } catch (error) {
    // Other errors, also an AppError with another code, still reach the caller.
    if (error instanceof AppError && error.code === 'storage_unavailable') return null;
    throw error;
  }
}

function enquiriesOf(workspace: WorkspaceStore, { site_uid: siteUid, time_zone }: SiteRow) {
  const ownZone = validZone(time_zone);
  const timeZone = ownZone ?? workspaceTimeZone();
  const source = enquirySource(workspace, siteUid);
  // Until a first sync has ended, what it has brought so far stays out. Otherwise the last of
  // those arrivals would pass for the time up to which everything was counted. Without a source
  // there is no sync to wait for.
  const scope = { siteUid, withSynced: source === null || source.syncedAt !== null };
  const known: KnownEnquiries = {
    receiptsIn: (time) => listCountedReceipts(workspace, scope, time),
    received: receivedBetween(workspace, scope),
    setUpAt: source?.setUpAt ?? null,
    syncedAt: source?.syncedAt ?? null,
    timeZoneSource: ownZone ? 'site' : 'computer',
  };
  // Today is the date in the zone used for counting, which can differ from the computer's own
  // date.
  return { known, timeZone, today: dayIn(timeZone, new Date()) };
}
