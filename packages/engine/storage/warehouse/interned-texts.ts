import type { StatementSync } from 'node:sqlite';
import { all, statement } from '../query.ts';
import { joinOrWriteTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { assertPageUrl, assertRealQuery } from './partition-rules.ts';
import { FIGURES, type SearchItem } from './search-item.ts';

/** Ids that were looked up earlier in the same transaction. After it they may stand for nothing. */
export interface KnownIds {
  queries: Map<string, number>;
  pages: Map<string, number>;
}

export function noKnownIds(): KnownIds {
  return { queries: new Map(), pages: new Map() };
}

/** The id of each query text, which is kept from now on if it was new. */
export function internQueriesInTx(
  store: GscStore,
  texts: Iterable<string>,
  { queries }: KnownIds = noKnownIds(),
): Map<string, number> {
  return internInTx(
    texts,
    queries,
    assertRealQuery,
    statement(store.db, 'SELECT query_id AS id FROM gsc_queries WHERE query_text = ?'),
    statement(store.db, 'INSERT INTO gsc_queries (query_text) VALUES (?)'),
  );
}

/** The id of each page address, which is kept from now on if it was new. */
export function internPagesInTx(
  store: GscStore,
  urls: Iterable<string>,
  { pages }: KnownIds = noKnownIds(),
): Map<string, number> {
  return internInTx(
    urls,
    pages,
    assertPageUrl,
    statement(store.db, 'SELECT page_id AS id FROM gsc_pages WHERE page_url = ?'),
    statement(store.db, 'INSERT INTO gsc_pages (page_url) VALUES (?)'),
  );
}

export function internQueries(store: GscStore, texts: string[]): Map<string, number> {
  return texts.length === 0 ? new Map() : joinOrWriteTx(store.db, () => internQueriesInTx(store, texts));
}

export function internPages(store: GscStore, urls: string[]): Map<string, number> {
  return urls.length === 0 ? new Map() : joinOrWriteTx(store.db, () => internPagesInTx(store, urls));
}

export function internQuery(store: GscStore, text: string): number {
  return internQueries(store, [text]).get(text)!;
}

export function internPage(store: GscStore, url: string): number {
  return internPages(store, [url]).get(url)!;
}

/** The texts that ids stand for. */
export function textsOf({ db }: GscStore, item: SearchItem, ids: Iterable<number>): Map<number, string> {
  const { labels, id, label } = FIGURES[item];
  const rows = all<{ id: number; text: string }>(
    db,
    `SELECT ${id} AS id, ${label} AS text FROM ${labels} WHERE ${id} IN (SELECT value FROM json_each(:ids))`,
    { ids: JSON.stringify([...new Set(ids)]) },
  );
  return new Map(rows.map(({ id, text }) => [id, text]));
}

/** Most texts were seen on an earlier day, so they are looked up first. */
function internInTx(
  texts: Iterable<string>,
  ids: Map<string, number>,
  check: (text: string) => void,
  find: StatementSync,
  insert: StatementSync,
): Map<string, number> {
  for (const text of texts) {
    if (ids.has(text)) continue;
    check(text);
    const known = find.get(text) as { id: number } | undefined;
    ids.set(text, known?.id ?? Number(insert.run(text).lastInsertRowid));
  }
  return ids;
}
