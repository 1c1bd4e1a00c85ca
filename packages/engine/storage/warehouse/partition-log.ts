import { all, flag, run } from '../query.ts';
import { type DayBounds, dayRange } from './day-range.ts';
import type { GscStore } from './gsc-store.ts';

/** Which figures of a day: the property's total, the total by page, or rows by query, by page or by both. */
export type GscGrain = 'property_anchor' | 'page_anchor' | 'query' | 'page' | 'query_page';

export interface PartitionLogEntry {
  sourceId: number;
  date: string;
  filterScope: string;
  grain: GscGrain;
  rowCount: number;
  truncated: boolean;
  /** Result pages read, or null when not recorded. */
  pagesRead: number | null;
  fetchedAt: string;
  finalAtFetch: boolean;
}

/** One collected partition. The log, not the presence of figures, says what was collected. */
export interface PartitionLogRow {
  source_id: number;
  date: string;
  search_type: 'web' | 'image' | 'video' | 'news' | 'discover' | 'googleNews';
  filter_scope: string;
  grain: GscGrain;
  row_count: number;
  truncated: 0 | 1;
  pages_read: number | null;
  fetched_at: string;
  final_at_fetch: 0 | 1;
  origin: 'fetched' | 'migrated';
}

export function logPartitionInTx(store: GscStore, entry: PartitionLogEntry): void {
  run(
    store.db,
    `INSERT OR REPLACE INTO gsc_partition_log (
       source_id, date, search_type, filter_scope, grain,
       row_count, truncated, pages_read, fetched_at, final_at_fetch, origin
     ) VALUES (
       :sourceId, :date, 'web', :filterScope, :grain,
       :rowCount, :truncated, :pagesRead, :fetchedAt, :finalAtFetch, 'fetched'
     )`,
    { ...entry, truncated: flag(entry.truncated), finalAtFetch: flag(entry.finalAtFetch) },
  );
}

export function getPartitionLog(store: GscStore, sourceId: number, days: DayBounds = {}): PartitionLogRow[] {
  return all(
    store.db,
    `SELECT * FROM gsc_partition_log
     WHERE source_id = :sourceId AND date BETWEEN :startDate AND :endDate
     ORDER BY date, filter_scope, grain`,
    { sourceId, ...dayRange(days) },
  );
}
