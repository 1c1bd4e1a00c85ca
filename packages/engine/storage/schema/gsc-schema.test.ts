/*
 * Fills a version 1 database with raw SQL, lets the current schema upgrade it, and compares what
 * comes out with literal rows. The tests get their upgraded store from one helper, which runs the
 * fill between two openings of the same file, so the fill must follow the version 1 column order,
 * without a source id. Three of the tests build on the same seed rows, so a change to that seed
 * moves the expected tables, the expected log and the count of twelve entries.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { all } from '../query.ts';
import { GscStore } from '../warehouse/gsc-store.ts';
import { GSC_SCHEMA_DEFINITION } from './gsc-schema.ts';

/** Makes a warehouse of version 1, fills it, and opens it as this version does. */
function upgraded(fillSql: string): GscStore {
  const file = join(temporaryFolder(), 'gsc.db');
  // With no steps the file stops at version 1. The views are left out as well, since they name
  // source_id and gsc_partition_log, which step 2 is the first to create.
  const old = new GscStore(file, { schema: { ...GSC_SCHEMA_DEFINITION, steps: [], derived: [] } });
  old.db.exec(fillSql);
  // Closed before the second opening, so the upgrade finds the rows in the file and this
  // connection no longer holds it.
  old.close();
  return new GscStore(file);
}

/**
 * The stored SQL text is compared along with the names, so an upgraded table that differs from a
 * new one in a column, check or key shows up. Sorting by type and name keeps the order of creation
 * out of it.
 */
function schemaOf(store: GscStore) {
  return all(store.db, 'SELECT type, name, sql FROM sqlite_schema ORDER BY type, name');
}

/**
 * site-b has totals for two scopes on 2026-03-06, fetched an hour apart, and on 2026-03-07 a total
 * with no listed rows. site-a has one query row and no total, so it gets a source but no log
 * entries.
 */
const ONE_OF_EVERYTHING = `
  INSERT INTO gsc_queries VALUES (7, 'plumber near me'), (8, 'blocked drain');
  INSERT INTO gsc_pages VALUES (5, 'https://example.com.au/');
  INSERT INTO gsc_daily_site VALUES
    ('site-b', '2026-03-06', 'unfiltered', 'property', 9, 90, 3.5, '2026-03-10T05:00:00Z'),
    ('site-b', '2026-03-06', 'country:aus', 'property', 8, 80, 3.25, '2026-03-10T04:00:00Z'),
    ('site-b', '2026-03-06', 'unfiltered', 'page', 10, 95, 3.75, '2026-03-10T05:00:00Z'),
    ('site-b', '2026-03-07', 'unfiltered', 'property', 1, 10, 4.5, '2026-03-10T05:00:00Z');
  INSERT INTO gsc_daily_query VALUES
    ('site-b', '2026-03-06', 'unfiltered', 7, 4, 40, 2.5), ('site-b', '2026-03-06', 'unfiltered', 8, 0, 3, 12.5),
    ('site-a', '2026-03-06', 'unfiltered', 7, 1, 2, 1.5);
  INSERT INTO gsc_daily_page VALUES ('site-b', '2026-03-06', 'unfiltered', 5, 10, 95, 3.75);
  INSERT INTO gsc_daily_query_page VALUES ('site-b', '2026-03-06', 'unfiltered', 7, 5, 4, 40, 2.5);
  INSERT INTO gsc_query_classifications VALUES ('site-b', 'rules', 7, 0, 'core_local', '["near me"]');`;

test('version 1 with rows in every table becomes a new database with its figures under one source a site', () => {
  const store = upgraded(ONE_OF_EVERYTHING);
  expect(store.migration).toMatchObject({ fromVersion: 1, toVersion: 2, appliedSteps: [2] });
  expect(schemaOf(store)).toEqual(schemaOf(temporaryWarehouse()));

  // Ids follow the sorted site names: site-a comes first although its one row is in
  // gsc_daily_query. The property is null because version 1 had no column for it.
  const sources = all(store.db, 'SELECT source_id, site_uid, property, retired_at FROM gsc_sources');
  expect(sources).toEqual([
    { source_id: 1, site_uid: 'site-a', property: null, retired_at: null },
    { source_id: 2, site_uid: 'site-b', property: null, retired_at: null },
  ]);
  // There is no ORDER BY: the daily tables are WITHOUT ROWID, so a plain scan returns them in
  // primary key order, with country:aus before unfiltered. Object.values then gives the columns in
  // table order, the new source_id second.
  const rows = (table: string) =>
    all(store.db, `SELECT * FROM ${table}`).map((row) => Object.values(row as object));
  expect(rows('gsc_daily_site')).toEqual([
    ['site-b', 2, '2026-03-06', 'country:aus', 'property', 8, 80, 3.25, '2026-03-10T04:00:00Z'],
    ['site-b', 2, '2026-03-06', 'unfiltered', 'page', 10, 95, 3.75, '2026-03-10T05:00:00Z'],
    ['site-b', 2, '2026-03-06', 'unfiltered', 'property', 9, 90, 3.5, '2026-03-10T05:00:00Z'],
    ['site-b', 2, '2026-03-07', 'unfiltered', 'property', 1, 10, 4.5, '2026-03-10T05:00:00Z'],
  ]);
  expect(rows('gsc_daily_query')).toEqual([
    ['site-a', 1, '2026-03-06', 'unfiltered', 7, 1, 2, 1.5],
    ['site-b', 2, '2026-03-06', 'unfiltered', 7, 4, 40, 2.5],
    ['site-b', 2, '2026-03-06', 'unfiltered', 8, 0, 3, 12.5],
  ]);
  expect(rows('gsc_daily_page')).toEqual([['site-b', 2, '2026-03-06', 'unfiltered', 5, 10, 95, 3.75]]);
  expect(rows('gsc_daily_query_page')).toEqual([['site-b', 2, '2026-03-06', 'unfiltered', 7, 5, 4, 40, 2.5]]);
  expect(rows('gsc_query_classifications')).toEqual([['site-b', 'rules', 7, 0, 'core_local', '["near me"]']]);
  store.close();
});

test('the log is worked out from property totals: days without one count as never collected', () => {
  const store = upgraded(ONE_OF_EVERYTHING);
  // Search type, origin and truncation are tested through the WHERE clause: an entry with another
  // value would drop out and leave the list short.
  const log = all(
    store.db,
    `SELECT source_id || ' ' || date || ' ' || filter_scope || ' ' || grain AS partition,
       row_count, final_at_fetch, fetched_at
     FROM gsc_partition_log WHERE search_type = 'web' AND origin = 'migrated' AND truncated = 0`,
  ).map((row) => Object.values(row as object));
  const [early, late] = ['2026-03-10T04:00:00Z', '2026-03-10T05:00:00Z'];
  // A fetch at 05:00 UTC on 10 March becomes 21:00 on 9 March at minus eight hours, and three days
  // back is 6 March, so that day is final and 7 March is not. The page grains of 6 March carry
  // 04:00, the earlier of the two scopes' times, while the unfiltered query entry keeps its own
  // 05:00.
  expect(log).toEqual([
    ['2 2026-03-06 country:aus property_anchor', 1, 1, early],
    ['2 2026-03-06 country:aus query', 0, 1, early],
    ['2 2026-03-06 unfiltered page', 1, 1, early],
    ['2 2026-03-06 unfiltered page_anchor', 1, 1, early],
    ['2 2026-03-06 unfiltered property_anchor', 1, 1, late],
    ['2 2026-03-06 unfiltered query', 2, 1, late],
    ['2 2026-03-06 unfiltered query_page', 1, 1, early],
    ['2 2026-03-07 unfiltered page', 0, 0, late],
    ['2 2026-03-07 unfiltered page_anchor', 0, 0, late],
    ['2 2026-03-07 unfiltered property_anchor', 1, 0, late],
    ['2 2026-03-07 unfiltered query', 0, 0, late],
    ['2 2026-03-07 unfiltered query_page', 0, 0, late],
  ]);
  store.close();
});

test('a day of 250,000 rows was cut short, a day of one less was not', () => {
  // The recursive query makes ids 1 to 250,000. The first day lists all of them and the second
  // skips id 1, which puts the counts on either side of the limit. Both days need a property
  // total, or neither would be logged.
  const store = upgraded(`
    INSERT INTO gsc_queries
      WITH RECURSIVE n (id) AS (SELECT 1 UNION ALL SELECT id + 1 FROM n WHERE id < 250000)
      SELECT id, 'query ' || id FROM n;
    INSERT INTO gsc_daily_query SELECT 'site', '2026-03-01', 'unfiltered', query_id, 0, 1, 1 FROM gsc_queries;
    INSERT INTO gsc_daily_query SELECT 'site', '2026-03-02', 'unfiltered', query_id, 0, 1, 1 FROM gsc_queries
      WHERE query_id > 1;
    INSERT INTO gsc_daily_site VALUES
      ('site', '2026-03-01', 'unfiltered', 'property', 0, 1, 1, '2026-03-10T05:00:00Z'),
      ('site', '2026-03-02', 'unfiltered', 'property', 0, 1, 1, '2026-03-10T05:00:00Z');`);
  expect(all(store.db, `SELECT row_count, truncated FROM gsc_partition_log WHERE grain = 'query'`)).toEqual([
    { row_count: 250_000, truncated: 1 },
    { row_count: 249_999, truncated: 0 },
  ]);
  store.close();
});

test('a file from before versions were kept is adopted', () => {
  // Dropping the version table and zeroing user_version leaves a filled file with no recorded
  // version.
  const store = upgraded(`${ONE_OF_EVERYTHING} DROP TABLE schema_version; PRAGMA user_version = 0;`);
  expect(store.migration).toMatchObject({ adopted: true, toVersion: 2 });
  expect(all(store.db, 'SELECT version FROM schema_version')).toEqual([{ version: 2 }]);
  // Seven entries for 6 March (two scopes with two grains each, plus three unfiltered page grains)
  // and five for 7 March.
  expect(all(store.db, 'SELECT * FROM gsc_partition_log')).toHaveLength(12);
  store.close();
});
