/*
 * Stores organic GA4 sessions in two levels: one row for each day and dimension, and beneath it
 * the single sources or landing pages. Deleting a ga4_daily row removes its day rows, and these
 * remove their items.
 */
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_11: SchemaStep = {
  version: 11,
  name: 'GA4 organic session sources and landing pages by day',
  // A parent has to be written before its children: ga4_daily, then the day, then its items. Items
  // need at least one session, so a day without any is a day row with 0 and no items. Engaged
  // sessions can't exceed sessions.
  up: (db) =>
    db.exec(`
      CREATE TABLE ga4_organic_days (
        site_uid TEXT NOT NULL,
        property_id TEXT NOT NULL,
        date TEXT NOT NULL,
        dimension TEXT NOT NULL CHECK (dimension IN ('sessionSource', 'landingPage')),
        truncated INTEGER NOT NULL CHECK (truncated IN (0, 1)),
        organic_sessions INTEGER NOT NULL CHECK (organic_sessions >= 0),
        collected_at TEXT NOT NULL,
        PRIMARY KEY (site_uid, property_id, dimension, date),
        FOREIGN KEY (site_uid, property_id, date)
          REFERENCES ga4_daily (site_uid, property_id, date) ON DELETE CASCADE
      ) STRICT, WITHOUT ROWID;

      CREATE TABLE ga4_organic_items (
        site_uid TEXT NOT NULL,
        property_id TEXT NOT NULL,
        dimension TEXT NOT NULL,
        date TEXT NOT NULL,
        item TEXT NOT NULL CHECK (length(item) BETWEEN 1 AND 240),
        sessions INTEGER NOT NULL CHECK (sessions > 0),
        engaged_sessions INTEGER NOT NULL CHECK (engaged_sessions BETWEEN 0 AND sessions),
        PRIMARY KEY (site_uid, property_id, dimension, date, item),
        FOREIGN KEY (site_uid, property_id, dimension, date)
          REFERENCES ga4_organic_days (site_uid, property_id, dimension, date) ON DELETE CASCADE
      ) STRICT, WITHOUT ROWID;
    `),
};
