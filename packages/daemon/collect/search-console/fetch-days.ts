import type { MetricRow } from '#engine/storage/warehouse/partition-rules.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceContext } from '../../service-context.ts';
import {
  askDailyTotals,
  askSearchAnalytics,
  type SearchQuery,
} from '../../sources/google/search-analytics.ts';
import type { UnreadRows } from '../../sources/google/search-rows.ts';
import type { FetchedDay } from './save-search-days.ts';
import type { SearchTarget } from './search-target.ts';

/** Totals by day. One that isn't here had no searches. */
export type Totals = Record<'property' | 'page', Map<string, MetricRow>>;

export interface Fetched {
  days: FetchedDay[];
  /** Days of which something could not be read, and why. */
  failed: Map<string, AppError>;
  /** What is in the way of every further day too. */
  stoppedBy: unknown;
}

const NOTHING: UnreadRows = { answers: [], rowCount: 0 };

/**
 * Reads the totals of all days from the first to the last. They are asked for without queries and pages, since Google
 * leaves rare queries out of the rows.
 */
export async function fetchTotals(
  service: ServiceContext,
  { property, country }: SearchTarget,
  days: Pick<SearchQuery, 'startDate' | 'endDate'>,
  signal: AbortSignal,
): Promise<Totals> {
  const byDay = async (counted: Pick<SearchQuery, 'country' | 'aggregationType'>) => {
    const rows = await askDailyTotals(service, { property, ...days, ...counted }, signal);
    return new Map(rows.map(({ keys: [date = ''], ...figures }) => [date, figures]));
  };
  return {
    property: await byDay({ country, aggregationType: 'byProperty' }),
    page: await byDay({ aggregationType: 'byPage' }),
  };
}

/** Reads what there is beside the totals, of several days at once. */
export async function fetchDays(
  service: ServiceContext,
  target: SearchTarget,
  dates: string[],
  totals: Totals,
  signal: AbortSignal,
): Promise<Fetched> {
  const stop = new AbortController();
  const ending = AbortSignal.any([signal, stop.signal]);
  const failed = new Map<string, AppError>();
  const days = await Promise.all(
    dates.map(async (date) => {
      try {
        return await fetchDay(service, target, date, totals, ending);
      } catch (error) {
        if (isPassing(error)) failed.set(date, error);
        else stop.abort(error);
        return null;
      }
    }),
  );
  return { days: days.filter((day) => day !== null), failed, stoppedBy: stop.signal.reason };
}

async function fetchDay(
  service: ServiceContext,
  { property, country }: SearchTarget,
  date: string,
  totals: Totals,
  signal: AbortSignal,
): Promise<FetchedDay> {
  const propertyTotal = totals.property.get(date) ?? null;
  const pageTotal = totals.page.get(date) ?? null;
  const rowsBy = (total: MetricRow | null, more: Pick<SearchQuery, 'dimensions' | 'country'>) =>
    total
      ? askSearchAnalytics(service, { property, startDate: date, endDate: date, ...more }, signal, total)
      : NOTHING;
  const [queries, pages, queryPages] = await Promise.all([
    rowsBy(propertyTotal, { dimensions: ['query'], country }),
    rowsBy(pageTotal, { dimensions: ['page'] }),
    rowsBy(pageTotal, { dimensions: ['query', 'page'] }),
  ]);
  return { date, propertyTotal, pageTotal, queries, pages, queryPages };
}

/** Whether it may concern this one request only, or be over in a while. */
export function isPassing(error: unknown): error is AppError {
  return error instanceof AppError && ['provider_unavailable', 'timeout'].includes(error.code);
}
