import { DatabaseSync, type StatementSync, constants as sqlite } from 'node:sqlite';
import { AppError } from '#shared/errors/app-error.ts';
import { APPLICATION_IDS, openDatabase } from '../storage/sqlite-file.ts';
import { createAgentViews } from './agent-views.ts';
import { ALLOWED_QUERY_VIEWS, QUERY_SCHEMA_RESOURCE_URI, QUERY_VIEW_DOCS } from './query-views.ts';

export interface QueryDatabaseFiles {
  /** The active generation's workspace. */
  workspace: string;
  gsc: string;
  dfs: string;
}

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
    throw new AppError(
      'invalid_input',
      `The query cannot run: ${problem}.`,
      {},
      `Read ${QUERY_SCHEMA_RESOURCE_URI} for the views and columns that a query can use.`,
    );
  }

  close(): void {
    this.#allowed.close();
    this.db.close();
  }

  #problemOf(sql: string): string | null {
    try {
      const statement = this.#allowed.prepare(sql);
      if (statement.columns().length === 0) return 'only a SELECT can';
      return sql.slice(statement.sourceSQL.length).trim() === '' ? null : 'it holds more than one statement';
    } catch (error) {
      return (error as Error).message.replace(/\.$/, '');
    }
  }
}

/**
 * A database that holds the views' names and columns, and nothing else: what compiles there can reach nothing else.
 * An authorizer on the real one could not tell, for it takes a statement's own "WITH v_sites AS (…)" for the view.
 */
function allowedNames(): DatabaseSync {
  const db = new DatabaseSync(':memory:');
  for (const view of ALLOWED_QUERY_VIEWS) {
    const columns = Object.keys(QUERY_VIEW_DOCS[view].columns).map((column) => `NULL AS ${column}`);
    db.exec(`CREATE TEMP VIEW ${view} AS SELECT ${columns.join(', ')}`);
  }
  const readable = new Set<string | null>([...ALLOWED_QUERY_VIEWS, 'json_each', 'json_tree']);
  const harmless = new Set<number>([sqlite.SQLITE_SELECT, sqlite.SQLITE_FUNCTION, sqlite.SQLITE_RECURSIVE]);
  db.setAuthorizer((action, name) =>
    harmless.has(action) || (action === sqlite.SQLITE_READ && readable.has(name))
      ? sqlite.SQLITE_OK
      : sqlite.SQLITE_DENY,
  );
  return db;
}
