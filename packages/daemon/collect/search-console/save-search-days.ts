import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import {
  type KnownIds,
  keepKnownIds,
  noKnownIds,
  takeKnownIds,
} from '#engine/storage/warehouse/interned-texts.ts';
import { type GscGrain, getPartitionLog } from '#engine/storage/warehouse/partition-log.ts';
import {
  FORBIDDEN_SENTINEL_RE,
  type MetricRow,
  UNFILTERED,
} from '#engine/storage/warehouse/partition-rules.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { AppError, type ErrorBody } from '#shared/errors/app-error.ts';
import { classifyDays } from '../../sites/classify-queries.ts';
import { MOST_ROWS, readRows, type UnreadRows } from '../../sources/google/search-rows.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

/** Everything that a day needs to count as collected. A total is null on a day without searches. */
export interface FetchedDay {
  date: string;
  propertyTotal: MetricRow | null;
  pageTotal: MetricRow | null;
  queries: UnreadRows;
  pages: UnreadRows;
  queryPages: UnreadRows;
}

export interface FetchedDays {
  siteUid: string;
  sourceId: number;
  /** The filter of the property's total and its queries. Pages are never filtered. */
  filterScope: string;
  fetchedAt: string;
  /** Later days are kept as not final, so that they are looked at again. */
  settledThrough: string | null;
  days: FetchedDay[];
}

export interface DayFailure {
  date: string;
  error: ErrorBody;
}

/** Stores days, each whole or not at all, and sorts their queries. Answers those that couldn't be read. */
export function saveSearchDays(stores: TaskStores, { days, ...source }: FetchedDays): DayFailure[] {
  const { gsc } = stores;
  let knownIds = takeKnownIds(gsc);
  const failures = joinWrites(gsc.db, () => {
    const unreadable = days.flatMap((day) => {
      try {
        saveDay(gsc, source, day, knownIds);
        return [];
      } catch (error) {
        if (!(error instanceof AppError) || error.code === 'internal') throw error;
        // Texts that this day added are gone again.
        knownIds = noKnownIds();
        return [{ date: day.date, error: error.toEnvelope().error }];
      }
    });
    classifyDays(stores, { ...source, dates: days.map(({ date }) => date) });
    return unreadable;
  });
  keepKnownIds(gsc, knownIds);
  return failures;
}

function saveDay(
  gsc: GscStore,
  { filterScope, settledThrough, ...source }: Omit<FetchedDays, 'days'>,
  { date, propertyTotal, pageTotal, queries, pages, queryPages }: FetchedDay,
  knownIds: KnownIds,
): void {
  const facts = (kind: GscGrain, { rowCount, answers }: UnreadRows, scope = UNFILTERED) => ({
    kind,
    filterScope: scope,
    truncated: rowCount >= MOST_ROWS,
    pages: answers.length,
  });
  const known = listedBefore(gsc, source.sourceId, date);
  // What a bundle leaves out stays as it is stored.
  const unlessLeftOut = <Rows>(
    kind: GscGrain,
    { rowCount }: UnreadRows,
    total: MetricRow | null,
    rows: () => Rows,
    scope = UNFILTERED,
  ) => (total && rowCount === 0 && known.has(`${kind} ${scope}`) ? undefined : rows());
  const bundle = {
    ...source,
    date,
    dataState: 'final',
    finalAtFetch: settledThrough !== null && date <= settledThrough,
    partitions: [facts('query', queries, filterScope), facts('page', pages), facts('query_page', queryPages)],
    propertyAnchor: { filterScope, row: propertyTotal ?? undefined },
    pageAnchor: { row: pageTotal ?? undefined },
    queries: unlessLeftOut(
      'query',
      queries,
      propertyTotal,
      () => ({
        filterScope,
        rows: readRows(queries)
          .map(({ keys: [query = ''], ...figures }) => ({ query, ...figures }))
          .filter(isStorable),
      }),
      filterScope,
    ),
    pages: unlessLeftOut('page', pages, pageTotal, () => ({
      rows: readRows(pages).map(({ keys: [page = ''], ...figures }) => ({ page, ...figures })),
    })),
    queryPages: unlessLeftOut('query_page', queryPages, pageTotal, () => ({
      rows: readRows(queryPages)
        .map(({ keys: [query = '', page = ''], ...figures }) => ({ query, page, ...figures }))
        .filter(isStorable),
    })),
  };
  replaceDayBundle(gsc, bundle, knownIds);
}

/**
 * What Google has listed of a finished day. When the day is read again, for a total that was corrected, Google may leave
 * out its searches or pages by mistake.
 */
function listedBefore(gsc: GscStore, sourceId: number, date: string): Set<string> {
  const log = getPartitionLog(gsc, sourceId, { startDate: date, endDate: date });
  return new Set(
    log
      .filter(({ row_count, final_at_fetch }) => row_count > 0 && final_at_fetch === 1)
      .map(({ grain, filter_scope }) => `${grain} ${filter_scope}`),
  );
}

/** People search for anything, and one text that the warehouse refuses would cost the whole day. */
function isStorable({ query }: { query: string }): boolean {
  const text = query.trim();
  return text !== '' && !FORBIDDEN_SENTINEL_RE.test(text);
}
