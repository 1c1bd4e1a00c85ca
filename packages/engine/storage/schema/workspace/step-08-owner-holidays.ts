/*
 * Adds the owner's holidays, keyed by region and date, so a region has at most one on any date.
 */
import type { SchemaStep } from '../../schema-definition.ts';

export const STEP_8: SchemaStep = {
  version: 8,
  name: "add owner_holidays (the owner's own public holiday dates for a region and year the bundled data does not cover)",
  // SQLite's date() rolls '2027-02-30' over to '2027-03-02', which differs from the text, so the
  // check refuses it. The year must equal the date's first four characters: '2027-01-26' goes only
  // with 2027.
  up: (db) =>
    db.exec(`
      CREATE TABLE owner_holidays (
        region TEXT NOT NULL CHECK (region IN ('ACT', 'NSW', 'NT', 'QLD', 'SA', 'TAS', 'VIC', 'WA')),
        year INTEGER NOT NULL CHECK (year BETWEEN 2000 AND 2100),
        -- IS, since date() gives NULL for what is no date, and a NULL check passes.
        holiday_date TEXT NOT NULL CHECK (date(holiday_date) IS holiday_date),
        name TEXT NOT NULL CHECK (length(name) BETWEEN 1 AND 80),
        added_at TEXT NOT NULL,
        source_note TEXT CHECK (length(source_note) BETWEEN 1 AND 300),
        PRIMARY KEY (region, holiday_date),
        CHECK (substr(holiday_date, 1, 4) = CAST(year AS TEXT))
      ) STRICT, WITHOUT ROWID;
      CREATE INDEX idx_owner_holidays_year ON owner_holidays (region, year);
    `),
};
