import type { SQLOutputValue } from 'node:sqlite';
import { type QueryDatabase, whyQueryFailed } from '#engine/mcp/query-database.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { QueryPage } from '#shared/daemon-registry/outputs/query-page.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { visibleText } from '../evidence/visible-text.ts';

const USUAL_ROWS = 200;
const MOST_ROWS = 1_000;
/** What an agent can take in at once. */
const PAGE_BYTES = 64 * 1024;
/** A single row may be larger than a page, but not than an answer. */
const LARGEST_ROW_BYTES = 1024 * 1024;

/** Runs one statement up to the end of the page. */
export function readPage(
  database: QueryDatabase,
  { sql, params = [], limit = USUAL_ROWS, offset = 0 }: DaemonInput<'query.execute'>,
): QueryPage {
  const began = performance.now();
  const statement = database.prepare(sql);
  statement.setReturnArrays(true);
  statement.setReadBigInts(true);
  const columns = differentNames(statement.columns().map(({ name }) => visibleText(name).text));
  const untrustedColumns = database.untrustedColumns(sql).map((index) => columns[index]!);
  const mostRows = Math.min(Math.max(limit, 1), MOST_ROWS);
  try {
    const found = statement.iterate(...params) as Iterable<unknown> as Iterable<SQLOutputValue[]>;
    const { rows, endedBy } = takeRows(found, columns, offset, mostRows);
    const hasMore = endedBy !== 'end';
    return {
      columns,
      rows,
      rowCount: rows.length,
      truncated: hasMore,
      durationMs: Math.round(performance.now() - began),
      offset,
      hasMore,
      nextOffset: hasMore ? offset + rows.length : null,
      endedBy,
      untrustedColumns,
    };
  } catch (error) {
    throw whyQueryFailed(error);
  }
}

function takeRows(
  found: Iterable<SQLOutputValue[]>,
  columns: string[],
  offset: number,
  mostRows: number,
): Required<Pick<QueryPage, 'rows' | 'endedBy'>> {
  const rows: QueryPage['rows'] = [];
  let bytes = 0;
  let passed = 0;
  for (const values of found) {
    if (passed++ < offset) continue;
    if (rows.length === mostRows) return { rows, endedBy: 'limit' };
    const row = Object.fromEntries(columns.map((name, index) => [name, shownValue(values[index]!)]));
    const size = Buffer.byteLength(JSON.stringify(row));
    bytes += size;
    if (rows.length > 0 && bytes > PAGE_BYTES) return { rows, endedBy: 'bytes' };
    if (size > LARGEST_ROW_BYTES) throw rowTooLarge(offset);
    rows.push(row);
  }
  return { rows, endedBy: 'end' };
}

/** A row has each of its values under a name of its own. */
function differentNames(names: string[]): string[] {
  const taken = new Set<string>();
  return names.map((name) => {
    let free = name;
    for (let number = 2; taken.has(free); number++) free = `${name}:${number}`;
    taken.add(free);
    return free;
  });
}

/** As JSON can hold it: what would lose digits or be taken for null becomes text. */
function shownValue(value: SQLOutputValue): string | number | null {
  if (value === null) return null;
  if (typeof value === 'string') return visibleText(value).text;
  if (typeof value === 'object') return Buffer.from(value).toString('hex');
  const number = Number(value);
  const isExact = typeof value === 'bigint' ? Number.isSafeInteger(number) : Number.isFinite(number);
  return isExact ? number : String(value);
}

function rowTooLarge(offset: number): AppError {
  return new AppError(
    'invalid_input',
    `Row ${offset + 1} is too large to be answered.`,
    {},
    'Choose fewer columns, or take a part of a long text with substr().',
  );
}
