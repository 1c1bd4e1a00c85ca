import type { DatabaseSync } from 'node:sqlite';
import { hasTable } from '../inspect-schema.ts';
import type { WorkspaceStore } from './workspace-store.ts';

interface BlobReferenceColumn {
  table: string;
  column: string;
  /** The rows whose value names a blob; all of them when left out. */
  where?: string;
}

/** Every place where a workspace names an evidence blob. What none of them names may be deleted. */
export const BLOB_REFERENCE_COLUMNS: readonly BlobReferenceColumn[] = [
  { table: 'collection_runs', column: 'payload_blob_sha256' },
  { table: 'visibility_observations', column: 'answer_blob_sha256' },
  { table: 'report_exports', column: 'blob_sha256' },
  {
    table: 'metric_observations',
    column: 'value_text',
    where: `metric_key LIKE '%\\_blob\\_sha256' ESCAPE '\\'`,
  },
];

/** Backups and the clean-up take `collectBlobRefsFromDb`, which reads read-only and old files too. */
export function collectReferencedBlobSha256s({ db }: WorkspaceStore): Set<string> {
  return collectBlobRefsFromDb(db);
}

/**
 * The blobs that a workspace database names: all of them, or those of one site or of all others. The database may be
 * read-only, and old enough to lack some of the tables.
 */
export function collectBlobRefsFromDb(
  db: DatabaseSync,
  whose?: { siteUid: string; others: boolean },
): Set<string> {
  const hashes = new Set<string>();
  const owner = whose ? `site_uid IS ${whose.others ? 'NOT' : ''} :siteUid` : 'true';
  for (const { table, column, where = 'true' } of BLOB_REFERENCE_COLUMNS) {
    if (!hasTable(db, table)) continue;
    const values = db
      .prepare(`SELECT DISTINCT ${column} AS value FROM ${table} WHERE ${where} AND ${owner}`)
      .iterate(whose ? { siteUid: whose.siteUid } : {});
    for (const { value } of values) {
      const hash = typeof value === 'string' ? value.trim().toLowerCase() : '';
      if (/^[0-9a-f]{64}$/.test(hash)) hashes.add(hash);
    }
  }
  return hashes;
}
