import type { DatabaseSync } from 'node:sqlite';
import type { Params } from './query.ts';

/** A table that a committed transaction wrote to, and the site that the written rows belong to, where one is named. */
export interface Change {
  table: string;
  siteUid: string | null;
}

interface Watch {
  pending: Map<string, Change>;
  listener: (changes: Change[]) => void;
}

const watches = new WeakMap<DatabaseSync, Watch>();
const tables = new Map<string, string | null>();

/** Tells the listener after each commit on this connection what it wrote to. One listener a connection. */
export function watchChanges(db: DatabaseSync, listener: (changes: Change[]) => void): void {
  watches.set(db, { pending: new Map(), listener });
}

/** Notes a statement that had an effect, unless it only read; every statement of query.ts comes through here. */
export function noteChange(db: DatabaseSync, sql: string, params: Params, returned: unknown[] = []): void {
  const watch = watches.get(db);
  if (!watch) return;
  const table = tables.getOrInsertComputed(sql, writtenTable);
  if (table === null) return;
  for (const siteUid of ownersOf(params, returned)) {
    watch.pending.set(`${table} ${siteUid}`, { table, siteUid });
  }
}

export function deliverChanges(db: DatabaseSync): void {
  const watch = watches.get(db);
  if (!watch || watch.pending.size === 0) return;
  const changes = [...watch.pending.values()];
  watch.pending.clear();
  watch.listener(changes);
}

export function dropChanges(db: DatabaseSync): void {
  watches.get(db)?.pending.clear();
}

/** Whose the written rows are: as the statement was told, or else as it returned them. */
function ownersOf({ siteUid }: Params, returned: unknown[]): Set<string | null> {
  if (typeof siteUid === 'string') return new Set([siteUid]);
  const owners = returned.map((row) => (row as { site_uid?: string | null }).site_uid ?? null);
  return new Set(owners.length > 0 ? owners : [null]);
}

function writtenTable(sql: string): string | null {
  const pattern =
    /\b(?:INSERT\s+(?:OR\s+\w+\s+)?INTO|REPLACE\s+INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(\w+)/i;
  return pattern.exec(sql)?.[1] ?? null;
}
