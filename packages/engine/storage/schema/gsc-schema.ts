/*
 * Defines the tables of the gsc store as a version 1 baseline plus one step that carries its data
 * to version 2, and attaches the views from GSC_DERIVED. The baseline keys daily figures by site;
 * the step puts a source between site and date and adds a log of which partitions were collected.
 * Its three stages share one connection and hand data on through the tables alone, so their order
 * matters. The step reads the baseline's tables by name and column, so changing the baseline would
 * break the upgrade of existing files. The views in turn need the columns and the log that the
 * step creates.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { SchemaDefinition } from '../schema-definition.ts';
import { GSC_DERIVED } from './gsc-views.ts';

/** Version 1, frozen: files from before versions were kept are adopted by running it over them. */
export const GSC_BASELINE_SQL = `
  CREATE TABLE IF NOT EXISTS schema_version (version INTEGER NOT NULL PRIMARY KEY) STRICT;

  CREATE TABLE IF NOT EXISTS gsc_queries (
    query_id INTEGER PRIMARY KEY AUTOINCREMENT,
    query_text TEXT NOT NULL UNIQUE
  ) STRICT;

  CREATE TABLE IF NOT EXISTS gsc_pages (
    page_id INTEGER PRIMARY KEY AUTOINCREMENT,
    page_url TEXT NOT NULL UNIQUE
  ) STRICT;

  CREATE TABLE IF NOT EXISTS gsc_daily_site (
    site_uid TEXT NOT NULL,
    date TEXT NOT NULL,
    filter_scope TEXT NOT NULL,
    anchor_kind TEXT NOT NULL CHECK (anchor_kind IN ('property', 'page')),
    clicks INTEGER NOT NULL,
    impressions INTEGER NOT NULL,
    position REAL NOT NULL,
    fetched_at TEXT NOT NULL,
    PRIMARY KEY (site_uid, date, filter_scope, anchor_kind)
  ) WITHOUT ROWID, STRICT;

  CREATE TABLE IF NOT EXISTS gsc_daily_query (
    site_uid TEXT NOT NULL,
    date TEXT NOT NULL,
    filter_scope TEXT NOT NULL,
    query_id INTEGER NOT NULL REFERENCES gsc_queries (query_id),
    clicks INTEGER NOT NULL,
    impressions INTEGER NOT NULL,
    position REAL NOT NULL,
    PRIMARY KEY (site_uid, date, filter_scope, query_id)
  ) WITHOUT ROWID, STRICT;

  CREATE TABLE IF NOT EXISTS gsc_daily_page (
    site_uid TEXT NOT NULL,
    date TEXT NOT NULL,
    filter_scope TEXT NOT NULL DEFAULT 'unfiltered' CHECK (filter_scope = 'unfiltered'),
    page_id INTEGER NOT NULL REFERENCES gsc_pages (page_id),
    clicks INTEGER NOT NULL,
    impressions INTEGER NOT NULL,
    position REAL NOT NULL,
    PRIMARY KEY (site_uid, date, filter_scope, page_id)
  ) WITHOUT ROWID, STRICT;

  CREATE TABLE IF NOT EXISTS gsc_daily_query_page (
    site_uid TEXT NOT NULL,
    date TEXT NOT NULL,
    filter_scope TEXT NOT NULL DEFAULT 'unfiltered' CHECK (filter_scope = 'unfiltered'),
    query_id INTEGER NOT NULL REFERENCES gsc_queries (query_id),
    page_id INTEGER NOT NULL REFERENCES gsc_pages (page_id),
    clicks INTEGER NOT NULL,
    impressions INTEGER NOT NULL,
    position REAL NOT NULL,
    PRIMARY KEY (site_uid, date, filter_scope, query_id, page_id)
  ) WITHOUT ROWID, STRICT;
  CREATE INDEX IF NOT EXISTS idx_gsc_dqp_page ON gsc_daily_query_page (site_uid, page_id, date);

  CREATE TABLE IF NOT EXISTS gsc_query_classifications (
    site_uid TEXT NOT NULL,
    ruleset_hash TEXT NOT NULL,
    query_id INTEGER NOT NULL REFERENCES gsc_queries (query_id),
    is_brand INTEGER NOT NULL CHECK (is_brand IN (0, 1)),
    primary_segment TEXT NOT NULL CHECK (primary_segment IN (
      'brand', 'core_local', 'general_service_guide', 'conversational_prompt', 'ambiguous_out_of_area'
    )),
    review_flags_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(review_flags_json)),
    PRIMARY KEY (site_uid, ruleset_hash, query_id)
  ) WITHOUT ROWID, STRICT;
`;

/** The Search Console warehouse, gsc.db. */
export const GSC_SCHEMA_DEFINITION: SchemaDefinition = {
  store: 'gsc',
  baselineVersion: 1,
  oldestAdoptableVersion: 0,
  // IF NOT EXISTS lets this run over a file that already has the tables: existing ones keep their
  // rows and their form, and missing ones are added. It does not alter a table whose columns
  // differ. It creates schema_version but puts no row in it, so recording the version is left to
  // whoever calls it.
  baseline: (db) => db.exec(GSC_BASELINE_SQL),
  steps: [
    { version: 2, name: 'gsc sources and collected-partition log', up: gscStep2SourcesAndPartitionLog },
  ],
  derived: GSC_DERIVED,
};

/** Gives every figure its source, and works out from the stored figures which partitions were collected. */
export function gscStep2SourcesAndPartitionLog(db: DatabaseSync): void {
  // Must run first: the rebuilt daily tables refer to gsc_sources and get their source_id by
  // joining it. It also has to read the site names while the daily tables still have their version
  // 1 form.
  createSources(db);
  // Replaces the four daily tables under their old names, so code that runs after this line sees
  // source_id in them.
  addSourceToDailyTables(db);
  // Runs last because it counts rows by source_id in the rebuilt tables. An entry with row_count 0
  // means collected but empty, while a missing entry means not collected, and v_gsc_reconciliation
  // depends on the difference: for a total of 9 clicks, a count of 0 gives 9 unattributed clicks,
  // and no entry gives null.
  createPartitionLog(db);
}

/**
 * Gives one source to each site that has figures in at least one of the four daily tables. UNION
 * removes repeats, so a site present in all four still gets a single row. A site found only in
 * gsc_query_classifications gets none, and that table has no source_id to fill.
 */
function createSources(db: DatabaseSync): void {
  // Inserting in sorted order into an autoincrement key makes source ids rise with site_uid, and
  // addSourceToDailyTables relies on that for its row order. Property and property_kind are left
  // null together, as the table's check demands. retired_at is null too, which makes these the
  // current sources. ux_gsc_sources_current allows one of those per site, so a replacement can go
  // in only once the old row has a retired_at.
  db.exec(`
    CREATE TABLE gsc_sources (
      source_id INTEGER PRIMARY KEY AUTOINCREMENT,
      site_uid TEXT NOT NULL,
      property TEXT,
      property_kind TEXT CHECK (property_kind IN ('domain', 'url_prefix')),
      created_at TEXT NOT NULL,
      retired_at TEXT,
      backfill_completed_at TEXT,
      CHECK ((property IS NULL) = (property_kind IS NULL))
    ) STRICT;
    CREATE UNIQUE INDEX ux_gsc_sources_site_property ON gsc_sources (site_uid, property)
      WHERE property IS NOT NULL;
    CREATE UNIQUE INDEX ux_gsc_sources_current ON gsc_sources (site_uid) WHERE retired_at IS NULL;

    INSERT INTO gsc_sources (site_uid, created_at)
    SELECT site_uid, strftime('%Y-%m-%dT%H:%M:%fZ', 'now')
    FROM (
      SELECT site_uid FROM gsc_daily_site
      UNION SELECT site_uid FROM gsc_daily_query
      UNION SELECT site_uid FROM gsc_daily_page
      UNION SELECT site_uid FROM gsc_daily_query_page
    )
    ORDER BY site_uid;
  `);
}

/** Each site has one source here, so copying source by source keeps the rows in the order of their new key. */
function addSourceToDailyTables(db: DatabaseSync): void {
  // SQLite cannot change a primary key in place, so each table is built under a _new name, filled,
  // and renamed once the old one is dropped. CROSS JOIN makes SQLite keep gsc_sources as the outer
  // loop, where a plain join could be reordered. The match is on site_uid alone, so a second
  // source for a site would copy its rows twice. The INSERTs name no columns, so the SELECT order
  // must match the new table. Dropping gsc_daily_query_page also drops idx_gsc_dqp_page, which is
  // why that index is created again at the end, now with source_id.
  db.exec(`
    CREATE TABLE gsc_daily_site_new (
      site_uid TEXT NOT NULL,
      source_id INTEGER NOT NULL REFERENCES gsc_sources (source_id),
      date TEXT NOT NULL,
      filter_scope TEXT NOT NULL,
      anchor_kind TEXT NOT NULL CHECK (anchor_kind IN ('property', 'page')),
      clicks INTEGER NOT NULL,
      impressions INTEGER NOT NULL,
      position REAL NOT NULL,
      fetched_at TEXT NOT NULL,
      PRIMARY KEY (site_uid, source_id, date, filter_scope, anchor_kind)
    ) WITHOUT ROWID, STRICT;
    INSERT INTO gsc_daily_site_new
    SELECT site_uid, source_id, date, filter_scope, anchor_kind, clicks, impressions, position, fetched_at
    FROM gsc_sources CROSS JOIN gsc_daily_site USING (site_uid);
    DROP TABLE gsc_daily_site;
    ALTER TABLE gsc_daily_site_new RENAME TO gsc_daily_site;

    CREATE TABLE gsc_daily_query_new (
      site_uid TEXT NOT NULL,
      source_id INTEGER NOT NULL REFERENCES gsc_sources (source_id),
      date TEXT NOT NULL,
      filter_scope TEXT NOT NULL,
      query_id INTEGER NOT NULL REFERENCES gsc_queries (query_id),
      clicks INTEGER NOT NULL,
      impressions INTEGER NOT NULL,
      position REAL NOT NULL,
      PRIMARY KEY (site_uid, source_id, date, filter_scope, query_id)
    ) WITHOUT ROWID, STRICT;
    INSERT INTO gsc_daily_query_new
    SELECT site_uid, source_id, date, filter_scope, query_id, clicks, impressions, position
    FROM gsc_sources CROSS JOIN gsc_daily_query USING (site_uid);
    DROP TABLE gsc_daily_query;
    ALTER TABLE gsc_daily_query_new RENAME TO gsc_daily_query;

    CREATE TABLE gsc_daily_page_new (
      site_uid TEXT NOT NULL,
      source_id INTEGER NOT NULL REFERENCES gsc_sources (source_id),
      date TEXT NOT NULL,
      filter_scope TEXT NOT NULL DEFAULT 'unfiltered' CHECK (filter_scope = 'unfiltered'),
      page_id INTEGER NOT NULL REFERENCES gsc_pages (page_id),
      clicks INTEGER NOT NULL,
      impressions INTEGER NOT NULL,
      position REAL NOT NULL,
      PRIMARY KEY (site_uid, source_id, date, filter_scope, page_id)
    ) WITHOUT ROWID, STRICT;
    INSERT INTO gsc_daily_page_new
    SELECT site_uid, source_id, date, filter_scope, page_id, clicks, impressions, position
    FROM gsc_sources CROSS JOIN gsc_daily_page USING (site_uid);
    DROP TABLE gsc_daily_page;
    ALTER TABLE gsc_daily_page_new RENAME TO gsc_daily_page;

    CREATE TABLE gsc_daily_query_page_new (
      site_uid TEXT NOT NULL,
      source_id INTEGER NOT NULL REFERENCES gsc_sources (source_id),
      date TEXT NOT NULL,
      filter_scope TEXT NOT NULL DEFAULT 'unfiltered' CHECK (filter_scope = 'unfiltered'),
      query_id INTEGER NOT NULL REFERENCES gsc_queries (query_id),
      page_id INTEGER NOT NULL REFERENCES gsc_pages (page_id),
      clicks INTEGER NOT NULL,
      impressions INTEGER NOT NULL,
      position REAL NOT NULL,
      PRIMARY KEY (site_uid, source_id, date, filter_scope, query_id, page_id)
    ) WITHOUT ROWID, STRICT;
    INSERT INTO gsc_daily_query_page_new
    SELECT site_uid, source_id, date, filter_scope, query_id, page_id, clicks, impressions, position
    FROM gsc_sources CROSS JOIN gsc_daily_query_page USING (site_uid);
    DROP TABLE gsc_daily_query_page;
    ALTER TABLE gsc_daily_query_page_new RENAME TO gsc_daily_query_page;
    CREATE INDEX idx_gsc_dqp_page ON gsc_daily_query_page (site_uid, source_id, page_id, date);
  `);
}

/**
 * A day was collected in one bundle, so its property total stands for every grain. Collection stopped at 250,000
 * rows, and a day was final three days after it ended in Pacific standard time.
 */
function createPartitionLog(db: DatabaseSync): void {
  // total has one row for each scope of a date, while day folds the scopes together and keeps the
  // earliest fetch time. Property and query entries come from total; the three page grains come
  // from day and are logged as unfiltered. A date with totals for unfiltered and country:aus thus
  // yields 2 x 2 + 3 = 7 entries, and a date without a property total yields none. A fetch at
  // 2026-03-10T05:00:00Z shifts to 21:00 on 9 March, then to 2026-03-06, the last date marked
  // final. pages_read is not inserted and stays null.
  db.exec(`
    CREATE TABLE gsc_partition_log (
      source_id INTEGER NOT NULL REFERENCES gsc_sources (source_id),
      date TEXT NOT NULL,
      search_type TEXT NOT NULL CHECK (
        search_type IN ('web', 'image', 'video', 'news', 'discover', 'googleNews')
      ),
      filter_scope TEXT NOT NULL,
      grain TEXT NOT NULL CHECK (
        grain IN ('property_anchor', 'page_anchor', 'query', 'page', 'query_page')
      ),
      row_count INTEGER NOT NULL CHECK (row_count >= 0),
      truncated INTEGER NOT NULL CHECK (truncated IN (0, 1)),
      pages_read INTEGER CHECK (pages_read >= 0),
      fetched_at TEXT NOT NULL,
      final_at_fetch INTEGER NOT NULL CHECK (final_at_fetch IN (0, 1)),
      origin TEXT NOT NULL CHECK (origin IN ('fetched', 'migrated')),
      PRIMARY KEY (source_id, date, search_type, filter_scope, grain)
    ) WITHOUT ROWID, STRICT;

    WITH
      total AS (
        SELECT site_uid, source_id, date, filter_scope, fetched_at
        FROM gsc_daily_site WHERE anchor_kind = 'property'
      ),
      day AS (
        SELECT site_uid, source_id, date, min(fetched_at) AS fetched_at
        FROM total GROUP BY site_uid, source_id, date
      ),
      collected (source_id, date, filter_scope, grain, row_count, fetched_at) AS (
        SELECT source_id, date, filter_scope, 'property_anchor', 1, fetched_at
        FROM total
        UNION ALL
        SELECT source_id, date, filter_scope, 'query', (
          SELECT count(*) FROM gsc_daily_query AS stored
          WHERE stored.site_uid = total.site_uid AND stored.source_id = total.source_id
            AND stored.date = total.date AND stored.filter_scope = total.filter_scope
        ), fetched_at
        FROM total
        UNION ALL
        SELECT source_id, date, 'unfiltered', 'page_anchor', (
          SELECT count(*) FROM gsc_daily_site AS stored
          WHERE stored.site_uid = day.site_uid AND stored.source_id = day.source_id
            AND stored.date = day.date AND stored.filter_scope = 'unfiltered' AND stored.anchor_kind = 'page'
        ), fetched_at
        FROM day
        UNION ALL
        SELECT source_id, date, 'unfiltered', 'page', (
          SELECT count(*) FROM gsc_daily_page AS stored
          WHERE stored.site_uid = day.site_uid AND stored.source_id = day.source_id AND stored.date = day.date
        ), fetched_at
        FROM day
        UNION ALL
        SELECT source_id, date, 'unfiltered', 'query_page', (
          SELECT count(*) FROM gsc_daily_query_page AS stored
          WHERE stored.site_uid = day.site_uid AND stored.source_id = day.source_id AND stored.date = day.date
        ), fetched_at
        FROM day
      )
    INSERT INTO gsc_partition_log (
      source_id, date, search_type, filter_scope, grain, row_count, truncated, fetched_at, final_at_fetch, origin
    )
    SELECT
      source_id, date, 'web', filter_scope, grain, row_count, row_count >= 250000, fetched_at,
      -- An unreadable time counts as too early, so that the day is collected again.
      coalesce(date <= date(fetched_at, '-8 hours', '-3 days'), 0),
      'migrated'
    FROM collected;
  `);
}
