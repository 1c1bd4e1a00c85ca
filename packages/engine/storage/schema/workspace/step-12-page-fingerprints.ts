/*
 * Adds two columns to page_content_hashes. Rows already there get NULL in both, which passes the
 * link check, while '{}' fails it for not being an array.
 */
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_12: SchemaStep = {
  version: 12,
  name: 'retain comparable page text fingerprints and internal link paths',
  up: (db) =>
    db.exec(`
      ALTER TABLE page_content_hashes ADD COLUMN raw_visible_text_sha256 TEXT;
      ALTER TABLE page_content_hashes ADD COLUMN internal_links_json TEXT
        CHECK (json_valid(internal_links_json) AND json_type(internal_links_json) = 'array');
    `),
};
