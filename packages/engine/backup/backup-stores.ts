import type { DatabaseSync } from 'node:sqlite';
import { openToRead } from '../storage/generations/check-generation.ts';
import { DEFAULT_WORKSPACE_SCHEMAS } from '../storage/generations/workspace-schemas.ts';
import { all, get } from '../storage/query.ts';
import type { StoreKey } from '../storage/refusals.ts';
import { schemaTargetVersion } from '../storage/schema-definition.ts';
import { BACKUP_STORES } from './backup-manifest.ts';

export type StoreFiles = Readonly<Record<StoreKey, string>>;

/** A store that a newer version wrote, and how far this one reads. */
export interface TooNewStore {
  store: StoreKey;
  version: number;
  supported: number;
}

export interface BackupSummary {
  sites: { siteUid: string; slug: string; name: string }[];
  /** Counts by file, then by table */
  rowCounts: Record<string, Record<string, number>>;
  dataRange: { gscDaily: DayRange | null; metrics: DayRange | null };
}

interface DayRange {
  from: string;
  to: string;
}

export function supportedSchemaVersions(): Record<StoreKey, number> {
  const version = (store: StoreKey) => schemaTargetVersion(DEFAULT_WORKSPACE_SCHEMAS[store]);
  return {
    control: version('control'),
    dfs: version('dfs'),
    gsc: version('gsc'),
    workspace: version('workspace'),
  };
}

export function tooNewStores(versions: Partial<Record<StoreKey, number>>): TooNewStore[] {
  const supported = supportedSchemaVersions();
  return BACKUP_STORES.flatMap((store) => {
    const version = versions[store];
    return version !== undefined && version > supported[store]
      ? [{ store, version, supported: supported[store] }]
      : [];
  });
}

/** What a person wants to know of a backup: whose it is, how much it holds and of which days. */
export function summariseContents(files: StoreFiles): BackupSummary {
  const summary: BackupSummary = {
    sites: [],
    rowCounts: {},
    dataRange: { gscDaily: null, metrics: null },
  };
  for (const store of BACKUP_STORES) {
    using db = openToRead(files[store], store);
    summary.rowCounts[`${store}.db`] = Object.fromEntries(
      tableNames(db).map((table) => [
        table,
        get<{ rows: number }>(db, `SELECT count(*) AS rows FROM ${quoteIdent(table)}`)!.rows,
      ]),
    );
    if (store === 'workspace') {
      summary.sites = all(db, 'SELECT site_uid AS siteUid, slug, name FROM sites ORDER BY slug');
      summary.dataRange.metrics = rangeOf(db, 'metric_observations', 'observed_date');
    }
    if (store === 'gsc') summary.dataRange.gscDaily = rangeOf(db, 'gsc_daily_site', 'date');
  }
  return summary;
}

export function tableNames(db: DatabaseSync): string[] {
  return all<{ name: string }>(
    db,
    "SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
  ).map(({ name }) => name);
}

export function quoteIdent(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}

export function rangeOf(db: DatabaseSync, table: string, column: string): DayRange | null {
  if (!tableNames(db).includes(table)) return null;
  const name = quoteIdent(column);
  const range = get<{ first: unknown; last: unknown }>(
    db,
    `SELECT min(${name}) AS first, max(${name}) AS last FROM ${quoteIdent(table)}`,
  )!;
  return typeof range.first === 'string' && typeof range.last === 'string'
    ? { from: range.first, to: range.last }
    : null;
}
