import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';
import type { ComparisonCoverage, SearchPeriod } from '#shared/search/search-changes.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { formatInt } from '../../../components/format/figures.ts';

export type DeclinedPage = InvestigationDto['pages'][number];

/** A report with both of its periods */
export type Compared = InvestigationDto & { previous: SearchPeriod; current: SearchPeriod };

export const updateService = 'Update and restart Drumel’s background service to load the estimates.';

export function isCompared(report: InvestigationDto): report is Compared {
  return report.previous !== null && report.current !== null;
}

/** A change of a count */
export function signed(count: number): string {
  return `${count > 0 ? '+' : ''}${formatInt(count)}`;
}

export function dates({ startDate, endDate }: SearchPeriod): string {
  return `${formatCalendarDate(startDate)} – ${formatCalendarDate(endDate)}`;
}

/** Whether every day of both periods is there, and whole. */
export function complete({ previousDays, currentDays, truncatedDays }: ComparisonCoverage, days: number) {
  return previousDays === days && currentDays === days && truncatedDays === 0;
}

export function freezeLabel(until: string | null): string {
  return until ? `Frozen until ${formatCalendarDate(until)}` : 'Freeze active';
}

/** Red for what was lost, green for what was won */
export function toneOf(change: number): 'down' | 'up' | undefined {
  if (change === 0) return undefined;
  return change < 0 ? 'down' : 'up';
}
