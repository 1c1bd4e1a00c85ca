/*
 * Measures how long replaceDayBundle takes to store one day of 25,000 rows, set against bare
 * prepared inserts of the same rows. The rows are made once, before anything is timed, and both
 * contenders get the same array. Every run opens its own new warehouse in a temporary folder, so
 * no run finds rows that an earlier one left behind. The medians of both then go to speedOutcome,
 * which makes the result.
 */
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import type { QueryPageRow } from '#engine/storage/warehouse/partitions.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { type Benchmark, benchFolder, compare, speedOutcome, timed } from './support/benchmark.ts';
import { MadeUpFigures, pageUrl, queryText } from './support/made-up-figures.ts';
import { SITE } from './support/warehouse.ts';

const DATE = '2026-01-01';
const PAGES = 400;

export default {
  name: 'Write a day of 25,000 query-and-page rows',
  aim: "at least 70% of plain statements' speed",
  async measure() {
    const rows = queryPageRows(25_000);
    const medians = await compare(
      () => onNewWarehouse((store) => replaceDayBundle(store, bundle(rows))),
      () => onNewWarehouse((store) => writePlainly(store.db, rows)),
    );
    return speedOutcome(medians, 'plain statements');
  },
} satisfies Benchmark;

function queryPageRows(count: number): QueryPageRow[] {
  const figures = new MadeUpFigures();
  // One number stands for a pair of query and page: the quotient by PAGES picks the query, the
  // remainder the page. With 400 pages, 805 gives query 2 and page 5. As a number splits in only
  // one way, distinct numbers give distinct pairs of indexes.
  return figures.distinct(count, 12_000 * PAGES).map((pair) => ({
    query: queryText(Math.floor(pair / PAGES)),
    page: pageUrl(pair % PAGES),
    ...figures.metrics(),
  }));
}

function bundle(rows: QueryPageRow[]) {
  return { siteUid: SITE, date: DATE, dataState: 'final', queryPages: { rows } };
}

function onNewWarehouse(write: (store: GscStore) => void): number {
  // The folder is disposed of when the function ends, also after an error, and so after the store
  // in it was closed.
  using folder = benchFolder();
  const store = new GscStore(join(folder.path, 'gsc.db'));
  activateSource(store, SITE, 'sc-domain:example.com.au');
  // Only the write counts. Opening the store and activating the source stay outside the timing.
  const time = timed(() => write(store));
  store.close();
  return time;
}

/** The least that writes the same texts and rows: one statement for each table, in one transaction. */
function writePlainly(db: DatabaseSync, rows: QueryPageRow[]): void {
  const insertQuery = db.prepare('INSERT INTO gsc_queries (query_text) VALUES (?)');
  const insertPage = db.prepare('INSERT INTO gsc_pages (page_url) VALUES (?)');
  const insertRow = db.prepare('INSERT INTO gsc_daily_query_page VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)');
  const queries = new Map<string, number | bigint>();
  const pages = new Map<string, number | bigint>();
  // Without a transaction around the loop, SQLite would commit each insert by itself, and the
  // commits would outweigh the writing.
  db.exec('BEGIN IMMEDIATE');
  for (const { query, page, clicks, impressions, position } of rows) {
    // The insert runs only when a text is first met; later rows take its id from the map. The row
    // id must come from that very insert, as the next one changes it.
    const queryId = queries.getOrInsertComputed(query, () => insertQuery.run(query).lastInsertRowid);
    const pageId = pages.getOrInsertComputed(page, () => insertPage.run(page).lastInsertRowid);
    insertRow.run(SITE, 1, DATE, 'unfiltered', queryId, pageId, clicks, impressions, position);
  }
  db.exec('COMMIT');
}
