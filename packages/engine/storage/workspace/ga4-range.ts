import { isIsoDate } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { utcDay } from '#shared/stored-time.ts';
import { sum } from '#shared/sum.ts';
import { type Ga4DayRow, type GbpSessionsStatus, listGa4Daily } from './ga4-daily.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** A little over ten years. */
const MAX_DAYS = 3700;

/** A property's traffic over some days. A sum is null until every day of the range has been collected. */
export interface Ga4RangeTotals {
  startDate: string;
  endDate: string;
  daysInRange: number;
  daysCollected: number;
  daysReported: number;
  daysUnreported: number;
  complete: boolean;
  sessions: number | null;
  engagedSessions: number | null;
  keyEventsRaw: number | null;
  organicSessions: number | null;
  aiAssistantSessions: number | null;
  /** Null, too, when some day of the range was not measured. */
  gbpSessions: number | null;
  gbpSessionsStatus: GbpSessionsStatus | null;
}

/** The service adds up the days that are known, in `historyPeriod`. */
export function summariseGa4Range(
  workspace: WorkspaceStore,
  siteUid: string,
  propertyId: string,
  startDate: string,
  endDate: string,
): Ga4RangeTotals {
  const daysInRange = enumerateIsoDates(startDate, endDate).length;
  const days = listGa4Daily(workspace, siteUid, { propertyId, startDate, endDate });
  const reported = days.filter((day) => day.reported === 1);
  const complete = daysInRange > 0 && days.length === daysInRange;
  const summed = complete ? reported : [];
  const isMeasured = days.every((day) => day.gbp_sessions_status === 'measured');
  return {
    startDate,
    endDate,
    daysInRange,
    daysCollected: days.length,
    daysReported: reported.length,
    daysUnreported: days.length - reported.length,
    complete,
    sessions: knownSum(summed, 'sessions'),
    engagedSessions: knownSum(summed, 'engaged_sessions'),
    keyEventsRaw: knownSum(summed, 'key_events_raw'),
    organicSessions: knownSum(summed, 'organic_sessions'),
    aiAssistantSessions: knownSum(summed, 'ai_assistant_sessions'),
    gbpSessions: isMeasured ? knownSum(summed, 'gbp_sessions') : null,
    gbpSessionsStatus: days.at(-1)?.gbp_sessions_status ?? null,
  };
}

/** The calendar days from one to another, both included; none when either is no day. */
export function enumerateIsoDates(start: string, end: string): string[] {
  if (!isIsoDate(start) || !isIsoDate(end)) return [];
  const first = Date.parse(start);
  const count = Math.min((Date.parse(end) - first) / DAY_MS + 1, MAX_DAYS);
  return Array.from({ length: Math.max(count, 0) }, (_, index) => utcDay(new Date(first + index * DAY_MS)));
}

/** Null when no day has the count, since nobody knows the sum then. */
function knownSum(
  days: Ga4DayRow[],
  column:
    | 'sessions'
    | 'engaged_sessions'
    | 'key_events_raw'
    | 'organic_sessions'
    | 'ai_assistant_sessions'
    | 'gbp_sessions',
): number | null {
  const counts = days.map((day) => day[column]).filter((count) => count !== null);
  return counts.length > 0 ? sum(counts) : null;
}
