import type { DatabaseSync } from 'node:sqlite';
import { pageKey } from '#shared/page-address.ts';
import { ALLOWED_QUERY_VIEWS, QUERY_VIEW_DOCS, type QueryView } from './query-views.ts';
import { SEARCH_CONSOLE_VIEW_SQL } from './search-console-view-sql.ts';
import { shownPath } from './shown-path.ts';
import { WORK_ORDER_HELPER_SQL, WORK_ORDER_VIEW_SQL } from './work-order-view-sql.ts';

/** The columns that hold paths on this computer. */
export const LOCAL_PATHS: ReadonlySet<string> = new Set(['repo_path', 'legacy_folder', 'asset_path']);

/** The views that no store has of its own. */
const BUILT_VIEWS: Partial<Record<QueryView, string>> = {
  ...SEARCH_CONSOLE_VIEW_SQL,
  ...WORK_ORDER_VIEW_SQL,
  v_spend_ledger: `
    SELECT
      ledger.id, ts_utc, day_utc, month_utc, ledger.site_uid, slug AS site_slug, name AS site_name,
      command, endpoint, cache_key, task_id, estimated_micros, actual_micros, status, note
    FROM dfs.dfs_spend_ledger AS ledger LEFT JOIN sites ON sites.site_uid = ledger.site_uid`,
};

/**
 * Lays the agents' views over a connection to the workspace that has the warehouse attached as "gsc" and the spend
 * database as "dfs". They are temporary: only such views reach across files, and no file changes.
 */
export function createAgentViews(db: DatabaseSync): void {
  defineFunction(db, 'shown_path', (path) => shownPath(path));
  defineFunction(db, 'absolute_url', (address, base = '') => URL.parse(address, base)?.href ?? address);
  defineFunction(db, 'page_key', pageKey);
  for (const [name, sql] of Object.entries(WORK_ORDER_HELPER_SQL)) createView(db, name, sql);
  for (const view of ALLOWED_QUERY_VIEWS) createView(db, view, BUILT_VIEWS[view] ?? workspaceView(view));
}

/** A view of the workspace itself, with only the columns that agents are told of. */
function workspaceView(view: QueryView): string {
  const columns = Object.keys(QUERY_VIEW_DOCS[view].columns).map(shownColumn);
  return `SELECT ${columns.join(', ')} FROM main.${view}`;
}

function shownColumn(column: string): string {
  if (LOCAL_PATHS.has(column)) return `CAST(shown_path(${column}) AS TEXT) AS ${column}`;
  // Some items are due at an instant, which no comparison with a day would find on that day.
  if (column === 'due_date') return 'CAST(substr(due_date, 1, 10) AS TEXT) AS due_date';
  return column;
}

function createView(db: DatabaseSync, name: string, sql: string): void {
  db.exec(`CREATE TEMP VIEW ${name} AS ${sql}`);
}

/** Null stays null, as in SQLite's own functions. */
function defineFunction(db: DatabaseSync, name: string, fn: (text: string, other?: string) => string): void {
  db.function(name, { deterministic: true, varargs: true }, (...values) =>
    values.includes(null) ? null : fn(String(values[0]), String(values[1])),
  );
}
