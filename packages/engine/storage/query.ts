import type { DatabaseSync, SQLInputValue, StatementSync } from 'node:sqlite';
import { noteChange } from './changes.ts';

export type Params = Record<string, SQLInputValue>;

const prepared = new Map<DatabaseSync, Map<string, StatementSync>>();

/** The prepared statement of a fixed SQL text, compiled once for each connection. */
export function statement(db: DatabaseSync, sql: string): StatementSync {
  const statements = prepared.getOrInsertComputed(db, () => {
    forgetClosed();
    return new Map();
  });
  return statements.getOrInsertComputed(sql, () => db.prepare(sql));
}

/** A statement keeps its connection in memory, so no weak map would ever let go of a closed one. */
function forgetClosed(): void {
  for (const db of prepared.keys()) if (!db.isOpen) prepared.delete(db);
}

/** Every row of a query, or that a write returned. The caller names the row's type, since only the SQL knows it. */
export function all<Row>(db: DatabaseSync, sql: string, params: Params = {}): Row[] {
  const rows = statement(db, sql).all(params) as Row[];
  if (rows.length > 0) noteChange(db, sql, params, rows);
  return rows;
}

/** The first row of a query, or that a write returned; null when there is none. */
export function get<Row>(db: DatabaseSync, sql: string, params: Params = {}): Row | null {
  const row = (statement(db, sql).get(params) as Row | undefined) ?? null;
  if (row !== null) noteChange(db, sql, params, [row]);
  return row;
}

/** Runs a writing statement and answers how many rows it changed. */
export function run(db: DatabaseSync, sql: string, params: Params = {}): number {
  const changed = Number(statement(db, sql).run(params).changes);
  if (changed > 0) noteChange(db, sql, params);
  return changed;
}

/** Reads a setting of the connection or its file. */
export function pragma(db: DatabaseSync, name: string): unknown {
  const row = db.prepare(`PRAGMA ${name}`).get();
  return row ? Object.values(row)[0] : null;
}

/** Another text whenever anything was written to the database, whoever wrote it. */
export function writtenVersion(db: DatabaseSync): string {
  // The first counts what other connections have written, the second what this one has.
  const own = statement(db, 'SELECT total_changes() AS rows').get() as { rows: number };
  return `${pragma(db, 'data_version')} ${own.rows}`;
}

/** A judgement as SQLite keeps it: 1, 0, or null where there is none. */
export function flag(value: boolean | null | undefined): 0 | 1 | null {
  return value === null || value === undefined ? null : value ? 1 : 0;
}
