import { DatabaseSync, type StatementSync, constants as sqlite } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { APPLICATION_IDS, openDatabase } from '../storage/sqlite-file.ts';
import { createAgentViews } from './agent-views.ts';
import {
  ALLOWED_QUERY_VIEWS,
  QUERY_SCHEMA_RESOURCE_URI,
  QUERY_VIEW_DOCS,
  type QueryView,
  UNTRUSTED_COLUMNS,
} from './query-views.ts';

export interface QueryDatabaseFiles {
  /** The active generation's workspace. */
  workspace: string;
  gsc: string;
  dfs: string;
}

/** More than any stored text, and little enough for a process that makes many. */
const LONGEST_VALUE = 16 * 1024 * 1024;

/** Answers agents' SQL from the stores, which it opens read-only, and through the allowed views alone. */
export class QueryDatabase {
  readonly db: DatabaseSync;
  readonly #allowed: DatabaseSync;

  constructor(files: QueryDatabaseFiles) {
    this.db = openDatabase(files.workspace, {
      applicationId: APPLICATION_IDS.workspace,
      create: false,
      readOnly: true,
    });
    this.db.limits.length = LONGEST_VALUE;
    // What a statement sorts could fill the disk, where nothing bounds it.
    this.db.exec('PRAGMA temp_store = MEMORY');
    this.#allowed = allowedNames();
    try {
      for (const store of ['gsc', 'dfs'] as const) {
        this.db.prepare(`ATTACH :file AS ${store}`).run({ file: files[store] });
      }
      createAgentViews(this.db);
    } catch (error) {
      this.close();
      throw error;
    }
  }

  /** One reading statement, ready to run. Anything else, or anything beyond the views, is refused. */
  prepare(sql: string): StatementSync {
    const problem = this.#problemOf(sql);
    if (problem === null) return this.db.prepare(sql);
    throw queryRefused(problem);
  }

  /**
   * Which columns of a statement's answer can carry text from outside, by their place. One that is worked out, or that
   * several SELECTs share, may come from anywhere.
   */
  untrustedColumns(sql: string): number[] {
    const isShared = /\bunion\b/i.test(sql);
    return this.#allowed
      .prepare(sql)
      .columns()
      .flatMap(({ name, table, column }, index) => {
        const note = QUERY_VIEW_DOCS[table as QueryView]?.columns[column ?? ''];
        return isShared || !note || note.untrusted || UNTRUSTED_COLUMNS.has(name) ? [index] : [];
      });
  }

  close(): void {
    this.#allowed.close();
    this.db.close();
  }

  #problemOf(sql: string): string | null {
    const [ownName] = OWN_NAMES.exec(sql) ?? [];
    if (ownName) return `it names ${ownName.toLowerCase()}, which is SQLite's own`;
    try {
      const statement = this.#allowed.prepare(sql);
      if (statement.columns().length === 0) return 'only a SELECT can';
      if (sql.slice(statement.sourceSQL.length).trim() !== '') return 'it holds more than one statement';
    } catch (error) {
      return (error as Error).message.replace(/\.$/, '');
    }
    return this.#isExplain(sql) ? 'only a SELECT can' : null;
  }

  /** What the database would do tells of the tables beneath the views. SQLite doesn't explain an EXPLAIN. */
  #isExplain(sql: string): boolean {
    try {
      this.#allowed.prepare(`EXPLAIN ${sql}`);
      return false;
    } catch {
      return true;
    }
  }
}

/** What went wrong while a statement ran, when that is the statement's own doing; else the error as it is. */
export function whyQueryFailed(error: unknown): unknown {
  const { errcode, message } = error as { errcode?: number; message: string };
  return errcode !== undefined && OWN_FAULTS.has(errcode) ? queryRefused(message) : error;
}

/** SQLite's codes for a wrong value, one that is too long, one of another type, and one parameter too many. */
const OWN_FAULTS: ReadonlySet<number> = new Set([1, 18, 20, 25]);

function queryRefused(problem: string): AppError {
  return new AppError(
    'invalid_input',
    `The query cannot run: ${problem}.`,
    {},
    `Read ${QUERY_SCHEMA_RESOURCE_URI} for the views and columns that a query can use.`,
  );
}

/**
 * Tables that every database has without anybody making them. SQLite asks the authorizer about each column that is
 * read, but not about one that only a USING or a NATURAL JOIN names, so these are refused by name.
 */
const OWN_NAMES = /\b(?:sqlite_|pragma_|fts[345]|rtree|geopoly|dbstat)\w*/i;

/**
 * A database that holds the views' names and columns, and nothing else: what compiles there can reach nothing else.
 * An authorizer on the real one could not tell, for it takes a statement's own "WITH v_sites AS (…)" for the view.
 * They are tables there, of which SQLite tells what column an answer's comes from.
 */
function allowedNames(): DatabaseSync {
  const db = new DatabaseSync(':memory:');
  for (const view of ALLOWED_QUERY_VIEWS) {
    db.exec(`CREATE TEMP TABLE ${view} (${Object.keys(QUERY_VIEW_DOCS[view].columns).join(', ')})`);
  }
  const harmless = new Set<number>([sqlite.SQLITE_SELECT, sqlite.SQLITE_FUNCTION, sqlite.SQLITE_RECURSIVE]);
  db.setAuthorizer((action, table, column) =>
    harmless.has(action) || (action === sqlite.SQLITE_READ && isReadable(table, column))
      ? sqlite.SQLITE_OK
      : sqlite.SQLITE_DENY,
  );
  return db;
}

/** A table that is only counted is asked about with an empty column. */
function isReadable(table: string | null, column: string | null): boolean {
  if (table === 'json_each' || table === 'json_tree') return true;
  const columns = QUERY_VIEW_DOCS[table as QueryView]?.columns;
  return columns !== undefined && (column === '' || Object.hasOwn(columns, column ?? ''));
}
