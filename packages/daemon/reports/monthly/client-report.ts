import { getReportNote } from '#engine/storage/workspace/report-notes.ts';
import { listTimelineAnnotations } from '#engine/storage/workspace/timeline-annotations.ts';
import type { ReportedRelease } from '#shared/daemon-registry/client-report.ts';
import type { EnquiryPeriod } from '#shared/daemon-registry/enquiry-summary.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import type { MonthlyReport } from '#shared/reports/monthly/monthly-paper.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { summariseEnquiries } from '../../enquiries/summarise-enquiries.ts';
import { dayOfSite } from '../../sites/day-of-site.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { reportedReleases } from './reported-releases.ts';
import { reportedSearches } from './reported-searches.ts';

/** Beyond a year, its periods would overlap. */
const MOST_DAYS = 366;

/** A report of a month, or of some days until today. Without either it is the last full month. */
export interface ReportRequest
  extends Optional<{
    month: string;
    rangeDays: number;
    /** Whether verdicts count that nobody has signed off, once their figures are in. They do unless told otherwise. */
    includeDraftVerdicts: boolean;
  }> {
  siteUid: string;
}

export interface ClientReport extends MonthlyReport {
  /** What it says of each release, by the release's id: null while there is no verdict. Later reports go by it. */
  verdicts: Record<string, ReportedRelease['verdict']>;
}

/** All that a client reads about a period. */
export function clientReport(stores: TaskStores, request: ReportRequest): ClientReport {
  const { workspace } = stores;
  const { siteUid, includeDraftVerdicts = true } = request;
  const site = requireSite(workspace, { siteUid });
  const asked = periodAsked(request, dayOfSite(site, new Date()));
  const { current, previous, lastYear, timeZoneSource } = summariseEnquiries(stores, {
    siteUid,
    ...asked,
  });
  const { period } = current;
  const notes = listTimelineAnnotations(workspace, { siteUid, from: period.start!, to: period.end! });
  return {
    siteName: site.name,
    domain: site.domain,
    period,
    timeZoneSource,
    generatedAt: isoUtcNow(),
    note: getReportNote(workspace, siteUid, noteMonth(period)),
    enquiries: { current, previous, lastYear },
    ...reportedReleases(stores, site, period, includeDraftVerdicts),
    timelineNotes: notes
      .filter(({ client_visible }) => client_visible === 1)
      .map(({ note_date: date, text }) => ({ date, text }))
      .reverse(),
    search: reportedSearches(stores, site, period, previous.period),
  };
}

/** The month whose note a report shows: its own, or that in which its days end. */
export function noteMonth({ end }: EnquiryPeriod): string {
  return end!.slice(0, 7);
}

function periodAsked(
  { month, rangeDays }: ReportRequest,
  today: string,
): { month: string } | { days: number } {
  if (month !== undefined) return { month };
  if (rangeDays === undefined) {
    return { month: Temporal.PlainYearMonth.from(today.slice(0, 7)).subtract({ months: 1 }).toString() };
  }
  if (rangeDays <= MOST_DAYS) return { days: rangeDays };
  throw new AppError('invalid_input', `A report covers at most ${MOST_DAYS} days.`, { field: 'rangeDays' });
}
