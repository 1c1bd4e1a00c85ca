/*
 * Replaces what is stored of one day, grain by grain, in a single transaction. The date and data
 * state are checked first, then the source id is settled, and the facts shared by the whole day
 * are joined with those of each grain before its partition is written. Totals go in before the
 * lists of queries, pages and their pairs. A grain given with empty rows is still written, as
 * collected but empty, which differs from leaving it out.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { writeTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { type KnownIds, noKnownIds } from './interned-texts.ts';
import type { GscGrain } from './partition-log.ts';
import { assertFinalDataState, assertIsoDate, type MetricRow, UNFILTERED } from './partition-rules.ts';
import {
  type PageRow,
  type QueryPageRow,
  type QueryRow,
  replacePagePartitionInTx,
  replaceQueryPagePartitionInTx,
  replaceQueryPartitionInTx,
  replaceSitePartitionInTx,
} from './partitions.ts';
import { writeSourceIdInTx } from './sources.ts';

/** How one grain of the day was collected. */
export type PartitionFacts = { kind: GscGrain; filterScope: string } & Optional<{
  truncated: boolean;
  /** Result pages read. */
  pages: number;
}>;

type Scope = Optional<{ filterScope: string }>;

/** Everything collected of one day at once. A grain left out stays as it is stored. */
export type DayBundleInput = { siteUid: string; date: string; dataState: string } & Optional<{
  sourceId: number;
  fetchedAt: string;
  finalAtFetch: boolean;
  partitions: PartitionFacts[];
  propertyAnchor: { filterScope: string } & Optional<{ row: MetricRow }>;
  pageAnchor: Scope & Optional<{ row: MetricRow }>;
  queries: { filterScope: string; rows: Iterable<QueryRow> };
  pages: Scope & { rows: Iterable<PageRow> };
  queryPages: Scope & { rows: Iterable<QueryPageRow> };
}>;

/**
 * A count of 0 can mean that the grain was left out as well as that its list was empty.
 */
export interface DayBundleResult {
  sourceId: number;
  queriesInserted: number;
  pagesInserted: number;
  queryPagesInserted: number;
}

/** Stores and logs a whole day, or none of it. */
export function replaceDayBundle(
  store: GscStore,
  input: DayBundleInput,
  knownIds: KnownIds = noKnownIds(),
): DayBundleResult {
  const { siteUid, date, dataState, partitions = [] } = input;
  const { propertyAnchor, pageAnchor, queries, pages, queryPages } = input;
  assertFinalDataState(dataState);
  assertIsoDate(date);
  // One time is taken for the whole day, so a total and its lists carry the same `fetchedAt`.
  // `datesListedEarlier` looks for lists older than their total and would otherwise pick up days
  // stored in one go.
  const { fetchedAt = isoUtcNow(), finalAtFetch = true } = input;
  return writeTx(store.db, () => {
    const sourceId = writeSourceIdInTx(store, siteUid, input.sourceId);
    // Ids added to `knownIds` stand for nothing if this transaction is undone, so a caller that
    // passes its own must drop them after a failure.
    const day = { siteUid, sourceId, date, dataState, fetchedAt, finalAtFetch, knownIds };
    // Kind and scope must both match: an entry for `query` at `unfiltered` says nothing about
    // queries at `country:aus`. Without a match, `truncated` and `pagesRead` are passed on as
    // undefined.
    const facts = (kind: GscGrain, { filterScope = UNFILTERED }: Scope) => {
      const found = partitions.find((entry) => entry.kind === kind && entry.filterScope === filterScope);
      return { ...day, truncated: found?.truncated, pagesRead: found?.pages };
    };
    if (propertyAnchor) {
      replaceSitePartitionInTx(store, {
        ...facts('property_anchor', propertyAnchor),
        ...propertyAnchor,
        anchorKind: 'property',
      });
    }
    if (pageAnchor) {
      replaceSitePartitionInTx(store, {
        ...facts('page_anchor', pageAnchor),
        ...pageAnchor,
        anchorKind: 'page',
      });
    }
    return {
      sourceId,
      queriesInserted: queries
        ? replaceQueryPartitionInTx(store, { ...facts('query', queries), ...queries })
        : 0,
      pagesInserted: pages ? replacePagePartitionInTx(store, { ...facts('page', pages), ...pages }) : 0,
      queryPagesInserted: queryPages
        ? replaceQueryPagePartitionInTx(store, { ...facts('query_page', queryPages), ...queryPages })
        : 0,
    };
  });
}
