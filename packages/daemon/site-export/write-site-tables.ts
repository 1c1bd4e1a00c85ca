/*
 * Goes through the tables of four databases and writes the rows that belong to one site as CSV. A
 * shared map tells for each table what it holds and which condition picks the site's rows. Rows
 * are streamed from the query into files piece by piece, so a big table never has to fit in
 * memory.
 */
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import type { SiteIdentity } from '#engine/site-data/site-identity.ts';
import { soughtSite } from '#engine/site-data/site-rows.ts';
import { TREATMENT_BY_TABLE } from '#engine/site-data/treatment-by-table.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { openToRead } from '#engine/storage/generations/check-generation.ts';
import type { StoreKey } from '#engine/storage/refusals.ts';
import { csvLine } from '#shared/csv.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

export interface TablesWanted {
  site: SiteIdentity;
  /** Where the files are written. */
  folder: string;
}

export interface WrittenTable {
  file: string;
  holds: string;
  rows: number;
}

/** A spreadsheet opens no more than 1,048,576 rows. */
const MOST_ROWS = 1_000_000;
/** So many characters are written at once. */
const PIECE = 1_000_000;
/** Without it, Excel takes the file for one in the system's old character set. */
const BYTE_ORDER_MARK = '\uFEFF';

/** Writes a site's rows into CSV files, at least one for each table that has any. */
export function writeSiteTables(
  { dataDir, gsc, workspace }: TaskStores,
  { site, folder }: TablesWanted,
): WrittenTable[] {
  const layout = layoutFor(dataDir);
  // Closed when the function returns or throws. That is soon enough, because writeRows has used up
  // each query by then.
  using control = openToRead(layout.controlDb, 'control');
  using dfs = openToRead(layout.dfsDb, 'dfs');
  const stores: [StoreKey, DatabaseSync][] = [
    ['workspace', workspace.db],
    ['gsc', gsc.db],
    ['control', control],
    ['dfs', dfs],
  ];
  const { siteUid } = soughtSite(workspace, site);
  return stores.flatMap(([store, db]) =>
    Object.entries(TREATMENT_BY_TABLE[store]).flatMap(([table, { holds, own, blanks }]) => {
      // A table's own condition comes first, then the one for rows that are only blanked. A table
      // with neither, or without a description, is skipped.
      const where = own ?? blanks?.where;
      if (holds === undefined || where === undefined) return [];
      const rows = db.prepare(`SELECT ${columnsOf(db, table)} FROM ${table} AS own WHERE ${where}`);
      return writeRows(rows.iterate({ siteUid }), join(folder, table)).map((written) => ({
        holds,
        ...written,
      }));
    }),
  );
}

/** Search Console figures name their searches and pages by number. */
function columnsOf(db: DatabaseSync, table: string): string {
  // Column names are read from the database, so the files follow its present schema.
  const names = db.prepare(`SELECT name FROM pragma_table_info('${table}')`).all();
  return names
    .map(({ name }) => {
      // A subquery leaves the field empty when the number has no match, where an inner join would
      // drop the whole row.
      if (name === 'query_id')
        return '(SELECT query_text FROM gsc_queries WHERE query_id = own.query_id) AS query';
      if (name === 'page_id') return '(SELECT page_url FROM gsc_pages WHERE page_id = own.page_id) AS page';
      return name;
    })
    .join(', ');
}

/**
 * Creates a file only once there is a row for it. 2,500,000 rows of a table "x" become x.csv,
 * x-2.csv and x-3.csv, the last with 500,000.
 */
function writeRows(
  rows: Iterable<Record<string, unknown>>,
  path: string,
): Pick<WrittenTable, 'file' | 'rows'>[] {
  const written: { file: string; rows: number }[] = [];
  let text = '';
  const flush = () => {
    // Text exists only after a file was added to the list, so there is a last one. Appending lets
    // later pieces follow the first.
    if (text !== '') appendFileSync(written.at(-1)!.file, text, { mode: 0o600 });
    text = '';
  };
  for (const row of rows) {
    if (written.length === 0 || written.at(-1)!.rows === MOST_ROWS) {
      // Must come before the push: flush writes to the last file in the list, and the remaining
      // text belongs to the old one.
      flush();
      const number = written.length === 0 ? '' : `-${written.length + 1}`;
      written.push({ file: `${path}${number}.csv`, rows: 0 });
      text = BYTE_ORDER_MARK + csvLine(Object.keys(row));
    }
    text += csvLine(Object.values(row));
    written.at(-1)!.rows += 1;
    if (text.length > PIECE) flush();
  }
  // Writes what is left below the size of a piece. Without it, small tables would get no file at
  // all.
  flush();
  return written;
}
