import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { all, statement } from '../query.ts';
import { joinOrWriteTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';
import { assertPageUrl, assertRealQuery } from './partition-rules.ts';
import { FIGURES, type SearchItem } from './search-item.ts';

/** Ids that were looked up before. They stand for nothing once the transaction that added them was undone. */
export interface KnownIds {
  queries: Map<string, number>;
  pages: Map<string, number>;
}

type IdOf = (text: string) => number;

/** So many texts take about ten megabytes of memory. */
const MOST_KEPT = 50_000;
const kept = new WeakMap<DatabaseSync, KnownIds>();

export function noKnownIds(): KnownIds {
  return { queries: new Map(), pages: new Map() };
}

/** What an earlier transaction kept for this one. Should this one be undone or delete texts, nothing is kept. */
export function takeKnownIds({ db }: GscStore): KnownIds {
  const ids = kept.get(db) ?? noKnownIds();
  kept.delete(db);
  return ids;
}

/** Keeps ids for the next transaction, since the searches of one day are mostly those of the day before. */
export function keepKnownIds({ db }: GscStore, ids: KnownIds): void {
  if (ids.queries.size + ids.pages.size <= MOST_KEPT) kept.set(db, ids);
}

/** Gives the id of a query text, which is kept from now on if it was new. */
export function queryIdsInTx({ db }: GscStore, { queries }: KnownIds = noKnownIds()): IdOf {
  return idsInTx(
    queries,
    assertRealQuery,
    statement(db, 'SELECT query_id AS id FROM gsc_queries WHERE query_text = ?'),
    statement(db, 'INSERT INTO gsc_queries (query_text) VALUES (?)'),
  );
}

/** Gives the id of a page address, which is kept from now on if it was new. */
export function pageIdsInTx({ db }: GscStore, { pages }: KnownIds = noKnownIds()): IdOf {
  return idsInTx(
    pages,
    assertPageUrl,
    statement(db, 'SELECT page_id AS id FROM gsc_pages WHERE page_url = ?'),
    statement(db, 'INSERT INTO gsc_pages (page_url) VALUES (?)'),
  );
}

export function internQueriesInTx(store: GscStore, texts: string[]): Map<string, number> {
  const idOf = queryIdsInTx(store);
  return new Map(texts.map((text) => [text, idOf(text)]));
}

export function internPagesInTx(store: GscStore, urls: string[]): Map<string, number> {
  const idOf = pageIdsInTx(store);
  return new Map(urls.map((url) => [url, idOf(url)]));
}

export function internQueries(store: GscStore, texts: string[]): Map<string, number> {
  return texts.length === 0 ? new Map() : joinOrWriteTx(store.db, () => internQueriesInTx(store, texts));
}

export function internPages(store: GscStore, urls: string[]): Map<string, number> {
  return urls.length === 0 ? new Map() : joinOrWriteTx(store.db, () => internPagesInTx(store, urls));
}

/** Whoever stores many rows takes `queryIdsInTx`, which remembers the ids. */
export function internQuery(store: GscStore, text: string): number {
  return internQueries(store, [text]).get(text)!;
}

/** Whoever stores many rows takes `pageIdsInTx`, which remembers the ids. */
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
function idsInTx(
  ids: Map<string, number>,
  check: (text: string) => void,
  find: StatementSync,
  insert: StatementSync,
): IdOf {
  return (text) =>
    ids.getOrInsertComputed(text, () => {
      check(text);
      const known = find.get(text) as { id: number } | undefined;
      return known?.id ?? Number(insert.run(text).lastInsertRowid);
    });
}
