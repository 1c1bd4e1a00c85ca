import { createHash, randomBytes } from 'node:crypto';
import { createReadStream, globSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { pipeline } from 'node:stream/promises';
import { type DataDirLayout, generationDbPath } from '../storage/data-dir.ts';
import { evidenceBlobPath } from '../storage/evidence-blob-path.ts';
import { readUserVersion } from '../storage/inspect-schema.ts';
import { quietly } from '../storage/quietly.ts';
import { readTextIfPresent } from '../storage/read-text.ts';
import type { StoreKey } from '../storage/refusals.ts';
import { APPLICATION_IDS, backupDatabase, openDatabase } from '../storage/sqlite-file.ts';
import { collectBlobRefsFromDb } from '../storage/workspace/blob-references.ts';
import { type BackupFile, blobRelativePath, storeRelativePath } from './backup-manifest.ts';

/** Holds unencrypted copies while a backup is made, so it stays in the data directory. */
export const BACKUP_COPIES_DIRNAME = '.backup-copies';
/** Lies among the copies, and tells what is being written from them, or beside them. */
const UNFINISHED_NOTE = 'unfinished.txt';

/** As they are looked at. The spend store last: no backup may hold the result of a paid check and miss its charge. */
const ORDER: readonly StoreKey[] = ['workspace', 'control', 'gsc', 'dfs'];

export interface CopiedStores {
  files: BackupFile[];
  schemaVersions: Record<StoreKey, number>;
  /** Evidence that the workspace names, by its digest */
  referencedBlobs: Set<string>;
}

/** Copies the four stores while a service goes on writing to them, all as they were at the beginning. */
export async function copyStores(
  layout: DataDirLayout,
  generationId: string,
  folder: string,
  signal?: AbortSignal,
): Promise<CopiedStores> {
  const sources: Record<StoreKey, string> = {
    control: layout.controlDb,
    dfs: layout.dfsDb,
    gsc: layout.gscDb,
    workspace: generationDbPath(layout, generationId),
  };
  const files: BackupFile[] = [];
  const schemaVersions: Partial<Record<StoreKey, number>> = {};
  let referencedBlobs = new Set<string>();
  using open = new DisposableStack();
  // Before the first is copied, which takes minutes for a long history: a result would miss in one and be ticked off in
  // another.
  const snapshots = ORDER.map((store) => [store, open.use(snapshotOf(sources[store], store))] as const);
  for (const [store, snapshot] of snapshots) {
    signal?.throwIfAborted();
    const relativePath = storeRelativePath(store, generationId);
    const copy = join(folder, relativePath);
    mkdirSync(dirname(copy), { recursive: true, mode: 0o700 });
    await backupDatabase(snapshot, copy);
    // Its log can shrink again.
    snapshot.close();
    using db = openDatabase(copy, { applicationId: APPLICATION_IDS[store], create: false, readOnly: true });
    schemaVersions[store] = readUserVersion(db);
    if (store === 'workspace') referencedBlobs = collectBlobRefsFromDb(db);
    files.push({ relativePath, kind: 'sqlite_db', ...(await fingerprint(copy, signal)) });
  }
  return { files, schemaVersions: schemaVersions as Record<StoreKey, number>, referencedBlobs };
}

/** As it is at this moment: without a read transaction of its own, the copy would begin anew with every write. */
function snapshotOf(source: string, store: StoreKey): DatabaseSync {
  const db = openDatabase(source, { applicationId: APPLICATION_IDS[store], create: false, readOnly: true });
  db.exec('BEGIN; SELECT count(*) FROM sqlite_schema');
  return db;
}

/** The evidence files that are there and whole, and the digests of the others. */
export async function evidenceFiles(
  layout: DataDirLayout,
  digests: ReadonlySet<string>,
  signal?: AbortSignal,
): Promise<{ files: BackupFile[]; missing: string[] }> {
  const files: BackupFile[] = [];
  const missing: string[] = [];
  for (const sha256 of [...digests].sort()) {
    signal?.throwIfAborted();
    const path = evidenceBlobPath(layout, sha256);
    // Throws for one in a folder that may not be read: it isn't missing, and no backup is whole without it.
    const isThere = statSync(path, { throwIfNoEntry: false }) !== undefined;
    const found = isThere ? await fingerprint(path, signal) : null;
    if (found?.sha256 !== sha256) missing.push(sha256);
    else files.push({ relativePath: blobRelativePath(sha256), kind: 'evidence_blob', ...found });
  }
  return { files, missing };
}

/**
 * Creates a folder for copies. It goes at the service's next start, should that be killed, and with it what is being
 * written: a file or folder whose name ends in ".partial".
 */
export function createCopiesFolder({ root }: DataDirLayout, partial: string): string {
  const folder = join(root, BACKUP_COPIES_DIRNAME, randomBytes(4).toString('hex'));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, UNFINISHED_NOTE), partial);
  return folder;
}

/** What a killed service left of the backup or the export that it was making. */
export function deleteLeftCopies({ root }: DataDirLayout): void {
  const copies = join(root, BACKUP_COPIES_DIRNAME);
  quietly(() => {
    for (const note of globSync(`*/${UNFINISHED_NOTE}`, { cwd: copies })) {
      const unfinished = readTextIfPresent(join(copies, note));
      if (unfinished?.endsWith('.partial')) rmSync(unfinished, { recursive: true, force: true });
    }
  });
  rmSync(copies, { recursive: true, force: true });
  // Earlier versions copied databases that another program replaced, and may have been killed at it.
  quietly(() => {
    const unfinished = globSync('{.,generations/*}/*-until-*.db.partial*', { cwd: root });
    for (const path of unfinished) rmSync(join(root, path), { force: true });
  });
}

async function fingerprint(file: string, signal?: AbortSignal): Promise<{ bytes: number; sha256: string }> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file, { highWaterMark: 1_048_576 }), hash, { signal });
  return { bytes: statSync(file).size, sha256: hash.digest('hex') };
}
