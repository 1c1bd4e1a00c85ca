import type { ServiceContext } from '../../service-context.ts';
import { type AnalyticsFilter, analyticsReport } from '../../sources/google/analytics-report.ts';

/** One report's figures, day by day. */
export interface ByDay {
  /** The days that it has figures of, each with its metrics in the order in which they were asked for. */
  days: Map<string, number[]>;
  /** The first metric. A day without a row had none, unless Google may have withheld it: then nobody knows. */
  countOn(date: string): number | null;
  /** Google may have withheld some rows. */
  isThresholded: boolean;
  isSampled: boolean;
  timeZone: string;
}

/** For so long after its end, a day's visits are still being counted. */
export const PROCESSING_DAYS = 2;

/** Reads figures from a day on, up to the latest one that is fully counted. */
export async function readByDay(
  service: ServiceContext,
  { property, startDate }: { property: string; startDate: string },
  metrics: string[],
  filter: AnalyticsFilter | undefined,
  signal: AbortSignal,
): Promise<ByDay> {
  const query = {
    property,
    startDate,
    endDate: `${PROCESSING_DAYS + 1}daysAgo`,
    dimensions: ['date'],
    metrics,
    filter,
  };
  const { rows, isThresholded, isSampled, timeZone } = await analyticsReport(service, query, signal);
  const days = new Map(rows.map(({ keys: [date = ''], figures }) => [isoDay(date), figures]));
  return {
    days,
    isThresholded,
    isSampled,
    timeZone,
    countOn: (date) => days.get(date)?.[0] ?? (isThresholded ? null : 0),
  };
}

/** Google Analytics writes 20261208. */
export function isoDay(date: string): string {
  return date.replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3');
}
