import { existsSync, readdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import type { CompactionResult } from '#shared/daemon-registry/outputs/maintenance.ts';
import { DAY_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { listPendingTransitions } from '../control/generation-transitions.ts';
import { steadyTime } from '../control/noted-time.ts';
import { type PurgeTargetKind, recordPurgeTombstone } from '../control/purge-tombstones.ts';
import { copiesOfReplaced } from '../copies-of-replaced.ts';
import { type DataDirLayout, generationDbPath } from '../data-dir.ts';
import { isSqliteCorruptionError, quickCheckProblems } from '../managed-store.ts';
import { get, pragma } from '../query.ts';
import { collectBlobRefsFromDb } from '../workspace/blob-references.ts';
import { openToRead } from './check-generation.ts';
import { listGenerationIds } from './generation-files.ts';
import type { WorkspaceManager } from './workspace-manager.ts';

/** Evidence is written before the record that names it, and a restored generation may still name older evidence. */
const BLOB_GRACE_MS = 7 * DAY_MS;
/** A database is rewritten once this share of its file is unused. */
const WORTHWHILE = 0.1;
const LOOK_AGAIN_MS = 250;

export interface CompactionOptions {
  /** Older generations to keep, beside the active one */
  retainPreviousGenerations: number;
  dryRun: boolean;
}

/** Clears away older copies of the workspace, and evidence that nothing names any more. Each leaves a record. */
export function compactWorkspace(
  workspace: WorkspaceManager,
  { retainPreviousGenerations, dryRun }: CompactionOptions,
): CompactionResult {
  const { layout, control, authority } = workspace;
  const tombstone = (targetKind: PurgeTargetKind, targetId: string, manifest: Record<string, unknown>) =>
    recordPurgeTombstone(control, {
      workspaceId: authority.workspace_id,
      targetKind,
      targetId,
      manifest,
    });
  const named = collectBlobRefsFromDb(workspace.workspace.db);
  // The owner may still go back to what another program replaced.
  const keptCopies = copiesOfReplaced(layout.root).filter(({ database }) => database === 'workspace.db');
  for (const { path } of keptCopies) {
    for (const sha256 of evidenceOf(join(layout.root, path)) ?? []) named.add(sha256);
  }
  const pruned: string[] = [];
  let left = retainPreviousGenerations;
  for (const id of olderGenerations(workspace)) {
    const evidence = left > 0 ? evidenceOf(generationDbPath(layout, id)) : null;
    if (evidence) left -= 1;
    else pruned.push(id);
    for (const sha256 of evidence ?? []) named.add(sha256);
  }
  const before = Math.min(Date.now(), steadyTime(control).getTime()) - BLOB_GRACE_MS;
  const blobs = unreferencedBlobs(layout, named, before);
  if (!dryRun) {
    for (const id of pruned) {
      const copy = keptCopies.find(({ path }) => basename(dirname(path)) === id);
      if (copy) rmSync(generationDbPath(layout, id), { force: true });
      else rmSync(join(layout.generationsDir, id), { recursive: true, force: true });
      tombstone('generation', id, {});
    }
    for (const { sha256, path, bytes } of blobs) {
      rmSync(path, { force: true });
      tombstone('blob', sha256, { bytes });
    }
  }
  return {
    compactedAt: isoUtcNow(),
    prunedGenerations: pruned,
    reclaimedBlobCount: blobs.length,
    reclaimedBlobBytes: sumOf(blobs, ({ bytes }) => bytes),
    walCheckpointedDbs: [],
    tombstonesRecorded: dryRun ? 0 : pruned.length + blobs.length,
    dryRun,
    removedBlobSha256s: blobs.map(({ sha256 }) => sha256),
    blobGracePeriodMs: BLOB_GRACE_MS,
  };
}

/** Newest first. One that an upgrade is still on its way to isn't older. */
function olderGenerations({ layout, control, authority }: WorkspaceManager): string[] {
  const underway = new Set(
    listPendingTransitions(control).flatMap((each) => [each.source_generation_id, each.target_generation_id]),
  );
  const changedAt = (id: string) => statSync(generationDbPath(layout, id)).mtimeMs;
  return listGenerationIds(layout)
    .filter((id) => id !== authority.active_generation_id && !underway.has(id))
    .sort((a, b) => changedAt(b) - changedAt(a));
}

/** What an older copy names. Null for a damaged one: nobody could go back to it, and no removal of a site reaches it. */
function evidenceOf(copy: string): Set<string> | null {
  try {
    using db = openToRead(copy);
    return quickCheckProblems(db).length === 0 ? collectBlobRefsFromDb(db) : null;
  } catch (error) {
    if (isSqliteCorruptionError(error)) return null;
    throw error;
  }
}

function unreferencedBlobs({ evidenceBlobsDir }: DataDirLayout, named: ReadonlySet<string>, before: number) {
  if (!existsSync(evidenceBlobsDir)) return [];
  return readdirSync(evidenceBlobsDir)
    .filter((folder) => /^[0-9a-f]{2}$/.test(folder))
    .flatMap((folder) => readdirSync(join(evidenceBlobsDir, folder)).map((name) => ({ folder, name })))
    .filter(({ name }) => /^[0-9a-f]{64}$/.test(name) && !named.has(name))
    .map(({ folder, name }) => {
      const path = join(evidenceBlobsDir, folder, name);
      const { size: bytes, mtimeMs } = statSync(path);
      return { sha256: name, path, bytes, mtimeMs };
    })
    .filter(({ mtimeMs }) => mtimeMs < before);
}

/** Whether a database's file has room that nothing uses. To rewrite the others would only take time. */
export function hasUnusedRoom(db: DatabaseSync): boolean {
  return Number(pragma(db, 'freelist_count')) / Number(pragma(db, 'page_count')) > WORTHWHILE;
}

/** Brings the write-ahead logs into their databases. Answers those where nobody was in the way all the while. */
export async function foldLogs(
  { control, dfs, gsc, workspace }: WorkspaceManager,
  longestWaitMs: number,
): Promise<string[]> {
  const stores = Object.entries({ control, dfs, gsc, workspace });
  const folded = new Set<string>();
  for (let waited = 0; ; waited += LOOK_AGAIN_MS) {
    for (const [store, { db }] of stores) if (!folded.has(store) && foldLog(db)) folded.add(store);
    if (folded.size === stores.length || waited >= longestWaitMs) break;
    await pause(LOOK_AGAIN_MS);
  }
  return [...folded].map((store) => `${store}.db`);
}

/** Never waits for whoever is in the way: it would hold up everything else in the thread, and all who want to write. */
export function foldLog(db: DatabaseSync): boolean {
  const timeout = pragma(db, 'busy_timeout');
  db.exec('PRAGMA busy_timeout = 0');
  try {
    return get<{ busy: number }>(db, 'PRAGMA wal_checkpoint(TRUNCATE)')?.busy === 0;
  } finally {
    db.exec(`PRAGMA busy_timeout = ${timeout}`);
  }
}
