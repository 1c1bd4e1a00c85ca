import type { DatabaseSync } from 'node:sqlite';
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_7: SchemaStep = {
  version: 7,
  name: 'verdict readiness columns, per-site time zone and service terms, lead forward outcome and owner qualification, Work Order lease token, base commit and scope, saved PDF path, competitor page hashes marked; v_triage_inbox keys verdicts on their ready date and hides decided entries; v_quick_wins shows the high end and basis',
  up: (db) => {
    addVerdictReadiness(db);
    db.exec(`
      ALTER TABLE sites ADD COLUMN time_zone TEXT
        CHECK (length(time_zone) BETWEEN 1 AND 64 AND time_zone NOT GLOB '*[^A-Za-z0-9_+/-]*')`);
    moveServiceTerms(db);
    db.exec(`
      ALTER TABLE lead_receipts ADD COLUMN forward_outcome TEXT
        CHECK (forward_outcome IN ('delivered', 'failed', 'not_configured'));
      ALTER TABLE lead_receipts ADD COLUMN qualified_at TEXT;

      ALTER TABLE work_orders ADD COLUMN lease_token_id TEXT;
      ALTER TABLE work_orders ADD COLUMN base_commit TEXT;
      ALTER TABLE work_orders ADD COLUMN scope_json TEXT
        CHECK (json_valid(scope_json) AND json_type(scope_json) = 'array');

      ALTER TABLE report_exports ADD COLUMN pdf_path TEXT;
      ALTER TABLE report_exports ADD COLUMN pdf_saved_at TEXT`);
    markCompetitorPages(db);
  },
};

/** Releases signed off with their read-back as evidence know already whether it was final, and since when. */
function addVerdictReadiness(db: DatabaseSync): void {
  db.exec(`
    ALTER TABLE site_releases ADD COLUMN verdict_is_final INTEGER CHECK (verdict_is_final IN (0, 1));
    ALTER TABLE site_releases ADD COLUMN verdict_ready_date TEXT;

    WITH readbacks AS (
      SELECT
        id,
        verdict_metrics_json ->> '$.readback.is_final' AS is_final,
        verdict_metrics_json ->> '$.readback.ready_date' AS ready_date,
        verdict_metrics_json ->> '$.readback.as_of_date' AS as_of_date
      FROM site_releases
      WHERE json_valid(verdict_metrics_json) AND json_type(verdict_metrics_json, '$.readback') = 'object'
    )
    UPDATE site_releases
    SET
      verdict_is_final = is_final,
      verdict_ready_date = iif(is_final = 1, coalesce(ready_date, as_of_date), ready_date)
    FROM readbacks
    WHERE readbacks.id = site_releases.id AND is_final IN (0, 1)`);
}

/** Each term keeps its place in the old list, so skipped ones leave gaps. */
function moveServiceTerms(db: DatabaseSync): void {
  db.exec(`
    CREATE TABLE site_service_terms (
      site_uid TEXT NOT NULL REFERENCES sites (site_uid) ON DELETE CASCADE,
      position INTEGER NOT NULL CHECK (position >= 0),
      term TEXT NOT NULL CHECK (length(term) BETWEEN 1 AND 120),
      PRIMARY KEY (site_uid, position)
    ) STRICT, WITHOUT ROWID;

    INSERT INTO site_service_terms (site_uid, position, term)
    SELECT site_uid, terms.key, trim(terms.value)
    FROM sites JOIN json_each(gsc_segmentation_json, '$.service_terms') AS terms
    WHERE json_valid(gsc_segmentation_json)
      AND json_type(gsc_segmentation_json, '$.service_terms') = 'array'
      AND terms.type = 'text'
      AND length(trim(terms.value)) BETWEEN 1 AND 120;

    UPDATE sites
    SET gsc_segmentation_json = nullif(json_remove(gsc_segmentation_json, '$.service_terms'), '{}')
    WHERE json_valid(gsc_segmentation_json)
      AND json_type(gsc_segmentation_json, '$.service_terms') IS NOT NULL`);
}

/** Pages of competitors were kept among the site's own: what sets them apart is another host. */
function markCompetitorPages(db: DatabaseSync): void {
  const withoutWww = (host: string) => `iif(${host} LIKE 'www.%', substr(${host}, 5), ${host})`;
  db.exec(`
    ALTER TABLE page_content_hashes ADD COLUMN subject TEXT NOT NULL DEFAULT 'site'
      CHECK (subject IN ('site', 'competitor'));

    WITH
      addresses AS (
        SELECT rowid AS page, site_uid,
          iif(instr(page_url, '://'), substr(page_url, instr(page_url, '://') + 3), page_url) AS address
        FROM page_content_hashes
      ),
      authorities AS (
        SELECT page, site_uid, substr(address, 1, instr(address || '/', '/') - 1) AS authority FROM addresses
      ),
      hosts AS (
        SELECT page, site_uid, lower(substr(authority, 1, instr(authority || ':', ':') - 1)) AS host
        FROM authorities
      )
    UPDATE page_content_hashes SET subject = 'competitor'
    WHERE rowid IN (
      SELECT page FROM hosts JOIN sites USING (site_uid)
      WHERE ${withoutWww('host')} <> ${withoutWww('lower(domain)')}
    );

    CREATE INDEX idx_page_content_hashes_subject
      ON page_content_hashes (site_uid, subject, page_url, observed_at)`);
}
