import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test } from 'vitest';
import { inspectSchema } from './inspect-schema.ts';
import { migrateInPlace } from './migrate.ts';
import { all, pragma } from './query.ts';
import type { SchemaDefinition } from './schema-definition.ts';

const def: SchemaDefinition = {
  store: 'gsc',
  baselineVersion: 2,
  oldestAdoptableVersion: 1,
  baseline: (db) =>
    db.exec(`
      CREATE TABLE IF NOT EXISTS schema_version (version INTEGER PRIMARY KEY) STRICT;
      CREATE TABLE IF NOT EXISTS sites (id INTEGER PRIMARY KEY, slug TEXT);
      CREATE TABLE IF NOT EXISTS days (site_id INTEGER REFERENCES sites (id) ON DELETE CASCADE, clicks INTEGER)`),
  steps: [
    { version: 3, name: 'add the domain', up: (db) => db.exec('ALTER TABLE sites ADD COLUMN domain TEXT') },
    {
      version: 4,
      name: 'rebuild sites',
      up: (db) =>
        db.exec(`
          CREATE TABLE new_sites (id INTEGER PRIMARY KEY, slug TEXT NOT NULL, domain TEXT);
          INSERT INTO new_sites SELECT * FROM sites;
          DROP TABLE sites;
          ALTER TABLE new_sites RENAME TO sites`),
    },
  ],
  derived: [
    { type: 'view', name: 'v_sites', sql: 'CREATE VIEW v_sites AS SELECT slug, domain FROM sites;\n' },
    {
      type: 'trigger',
      name: 'no_negative_clicks',
      sql: `CREATE TRIGGER no_negative_clicks BEFORE INSERT ON days WHEN new.clicks < 0
            BEGIN SELECT raise(ABORT, 'negative'); END`,
    },
  ],
};

const options = { file: 'gsc.db' };
let db: DatabaseSync;

beforeEach(() => {
  db = new DatabaseSync(':memory:', { enableForeignKeyConstraints: true });
});

/** Everything a failed upgrade has to leave as it was. */
function state() {
  const rows = all(db, 'SELECT * FROM sites');
  return [pragma(db, 'user_version'), all(db, 'SELECT name, sql FROM sqlite_schema ORDER BY name'), rows];
}

/** A database from before versions were kept in the header, as the oldest builds left it. */
function createLegacy(version = 1): void {
  def.baseline(db);
  db.exec(`
    INSERT INTO schema_version VALUES (${version});
    INSERT INTO sites VALUES (1, 'roofing');
    INSERT INTO days VALUES (1, 5);
    CREATE VIEW v_old AS SELECT * FROM sites`);
}

test('an empty database is brought to the last version', () => {
  expect(inspectSchema(db, def).status).toBe('empty');
  expect(migrateInPlace(db, def, options)).toEqual({
    store: 'gsc',
    fromVersion: 0,
    toVersion: 4,
    created: true,
    adopted: false,
    appliedSteps: [3, 4],
    derivedRebuilt: true,
    changed: true,
  });
  expect(all(db, 'SELECT version FROM schema_version')).toEqual([{ version: 4 }]);
  expect(pragma(db, 'foreign_keys')).toBe(1);
  expect(inspectSchema(db, def)).toMatchObject({ status: 'current', pending: false, version: 4 });
  expect(migrateInPlace(db, def, options)).toMatchObject({ fromVersion: 4, changed: false });
});

test('a database from before versions is adopted with its rows, and loses views that are gone', () => {
  createLegacy();
  expect(inspectSchema(db, def)).toMatchObject({ status: 'behind', version: 1, needsBaseline: true });
  expect(migrateInPlace(db, def, options)).toMatchObject({
    fromVersion: 1,
    created: false,
    adopted: true,
    appliedSteps: [3, 4],
  });
  expect(all(db, 'SELECT * FROM v_sites')).toEqual([{ slug: 'roofing', domain: null }]);
  // Rebuilding a table that others refer to must not cascade into them.
  expect(all(db, 'SELECT * FROM days')).toEqual([{ site_id: 1, clicks: 5 }]);
  expect(() => db.exec('SELECT * FROM v_old')).toThrow('no such table');
});

test('a database from before versions gets the tables that its baseline lacks', () => {
  createLegacy(2);
  db.exec('DROP TABLE days');
  expect(migrateInPlace(db, def, options)).toMatchObject({ fromVersion: 2, appliedSteps: [3, 4] });
  expect(all(db, 'SELECT * FROM days')).toEqual([]);
});

test('only views and triggers that differ are a reason to rebuild them', () => {
  migrateInPlace(db, def, options);
  db.exec('DROP VIEW v_sites; CREATE VIEW v_sites AS SELECT slug FROM sites');
  expect(inspectSchema(db, def)).toMatchObject({ status: 'current', derivedStale: true, pending: true });
  expect(migrateInPlace(db, def, options)).toMatchObject({ appliedSteps: [], changed: true });
  expect(all(db, 'SELECT * FROM v_sites')).toEqual([]);
  expect(inspectSchema(db, def).pending).toBe(false);
});

test('a database newer or older than can be handled is refused as it is', () => {
  createLegacy();
  db.exec('PRAGMA user_version = 5');
  const before = state();
  const refusal = (reason: string) =>
    expect.objectContaining({ details: expect.objectContaining({ reason }) });
  expect(() => migrateInPlace(db, def, options)).toThrow(refusal('schema_too_new'));
  expect(state()).toEqual(before);
  db.exec('PRAGMA user_version = 0; DROP TABLE schema_version');
  expect(() => migrateInPlace(db, def, options)).toThrow(refusal('schema_too_old'));
  const lenient = { ...def, oldestAdoptableVersion: 0 };
  expect(migrateInPlace(db, lenient, options)).toMatchObject({ fromVersion: 0, adopted: true });
});

const fails = (version: number, up: (db: DatabaseSync) => void): SchemaDefinition => ({
  ...def,
  steps: [...def.steps, { version, name: 'last step', up }],
});

test.each([
  [
    'a step',
    fails(5, (opened) => opened.exec('DROP TABLE sites; DROP TABLE nothing')),
    { version: 5, name: 'last step' },
  ],
  ['a broken reference', fails(5, (opened) => opened.exec('DELETE FROM sites')), null],
  [
    'a view',
    {
      ...def,
      derived: [{ type: 'view', name: 'v', sql: 'CREATE VIEW v AS SELEC' }],
    } satisfies SchemaDefinition,
    null,
  ],
])('when %s fails, the database stays exactly as it was', (_, broken, failedStep) => {
  createLegacy();
  const before = state();
  expect(() => migrateInPlace(db, broken, options)).toThrow(
    expect.objectContaining({ name: 'MigrationFailedError', failedStep, fromVersion: 1 }),
  );
  expect(state()).toEqual(before);
  expect(pragma(db, 'foreign_keys')).toBe(1);
});

test('an empty database is not filled when that is not allowed, nor inside a transaction', () => {
  expect(() => migrateInPlace(db, def, { ...options, allowCreate: false })).toThrow(
    expect.objectContaining({ stores: [{ store: 'gsc', file: 'gsc.db', state: 'empty' }] }),
  );
  db.exec('BEGIN');
  expect(() => migrateInPlace(db, def, options)).toThrow('Cannot migrate gsc.db inside an open transaction.');
});

test('an upgrade that the disk has no room for says what to do about it', () => {
  createLegacy();
  db.exec(`PRAGMA max_page_count = ${pragma(db, 'page_count')}`);
  expect(() => migrateInPlace(db, def, options)).toThrow(
    expect.objectContaining({
      name: 'MigrationFailedError',
      next: 'The drive holding the workspace is full. Free up disk space and try again.',
    }),
  );
});
