/*
 * Rebuilds the sites table so that a site can have NULL as its monthly budget. One batch of SQL
 * creates the new table, copies the rows across through a shared column list, drops the old table
 * and gives the new one its name. Tables that refer to sites do so by name, so they bind to the
 * new table after the rename.
 */
import type { SchemaStep } from '../../schema-definition.ts';

/**
 * Stands both as the INSERT target and as the SELECT list, so values pair up by name whatever the
 * column order of the old table. A column left out here would lose its data: the copy would fill
 * in the default or NULL, or fail where neither is allowed.
 */
const COLUMNS = `
  site_uid, slug, name, client_group, tags_json, domain, url, sitemap_url, legacy_folder, prospect_expires_at,
  has_gbp, has_local_grid, has_repo, app_store_id, linked_aso_slug, cadence_mode, repo_path, app_subdir,
  framework, publish_policy, build_config_json, gsc_property, ga4_property_id, bing_site_url,
  cloudflare_zone_id, country_code, default_location_code, language_code, brand_exclude_regex,
  brand_exclude_flags, key_events_json, gsc_segmentation_json, gsc_ruleset_hash, monthly_budget_micros,
  created_at, updated_at, time_zone`;

/**
 * SQLite can't lift a column's NOT NULL, so the table is built again. Migrations run with foreign keys off:
 * otherwise dropping the old table would delete every row that belongs to a site.
 */
export const STEP_10: SchemaStep = {
  version: 10,
  name: 'sites.monthly_budget_micros may be NULL (no site cap)',
  // Negative budgets become 0 before the copy, since the new CHECK would refuse a row with -5 and
  // stop the step. NULL passes that CHECK, but the default is still 2000000: an insert that omits
  // the column gets a cap, and only an explicit NULL gives none.
  up: (db) =>
    db.exec(`
      CREATE TABLE sites_rebuilt (
        site_uid TEXT PRIMARY KEY,
        slug TEXT NOT NULL UNIQUE,
        name TEXT NOT NULL,
        client_group TEXT NOT NULL DEFAULT 'own_app'
          CHECK (client_group IN ('own_agency', 'local_client', 'own_app', 'prospect', 'custom')),
        tags_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(tags_json)),
        domain TEXT NOT NULL UNIQUE,
        url TEXT NOT NULL,
        sitemap_url TEXT,
        legacy_folder TEXT,
        prospect_expires_at TEXT,
        has_gbp INTEGER NOT NULL DEFAULT 0,
        has_local_grid INTEGER NOT NULL DEFAULT 0,
        has_repo INTEGER NOT NULL DEFAULT 0,
        app_store_id TEXT,
        linked_aso_slug TEXT,
        cadence_mode TEXT NOT NULL DEFAULT 'sprint_and_hold'
          CHECK (cadence_mode IN ('sprint_and_hold', 'continuous', 'prospect_only')),
        repo_path TEXT,
        app_subdir TEXT,
        framework TEXT,
        publish_policy TEXT NOT NULL DEFAULT 'pull-request'
          CHECK (publish_policy IN ('pull-request', 'git-push', 'local', 'brief-only')),
        build_config_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(build_config_json)),
        gsc_property TEXT,
        ga4_property_id TEXT,
        bing_site_url TEXT,
        cloudflare_zone_id TEXT,
        country_code TEXT,
        default_location_code INTEGER NOT NULL DEFAULT 2036,
        language_code TEXT NOT NULL DEFAULT 'en',
        brand_exclude_regex TEXT,
        brand_exclude_flags TEXT NOT NULL DEFAULT 'i',
        key_events_json TEXT NOT NULL DEFAULT '[]' CHECK (json_valid(key_events_json)),
        gsc_segmentation_json TEXT CHECK (json_valid(gsc_segmentation_json)),
        gsc_ruleset_hash TEXT,
        monthly_budget_micros INTEGER DEFAULT 2000000 CHECK (monthly_budget_micros >= 0),
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL,
        time_zone TEXT
          CHECK (length(time_zone) BETWEEN 1 AND 64 AND time_zone NOT GLOB '*[^A-Za-z0-9_+/-]*')
      ) STRICT;

      UPDATE sites SET monthly_budget_micros = 0 WHERE monthly_budget_micros < 0;
      INSERT INTO sites_rebuilt (${COLUMNS}) SELECT ${COLUMNS} FROM sites;
      DROP TABLE sites;
      ALTER TABLE sites_rebuilt RENAME TO sites;
    `),
};
