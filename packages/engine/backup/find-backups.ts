import { readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import type { Optional } from '#shared/optional.ts';
import { layoutFor } from '../storage/data-dir.ts';
import { openToRead } from '../storage/generations/check-generation.ts';
import { orNothing } from '../storage/or-nothing.ts';
import { all } from '../storage/query.ts';
import { readTextIfPresent } from '../storage/read-text.ts';
import { safeJsonObject } from '../storage/safe-json-object.ts';
import { readArchiveHead } from './archive-head.ts';

export interface FoundBackup {
  path: string;
  bytes: number;
  modifiedAt: string;
  /** Null for a file that only has the name of a backup */
  formatVersion: 1 | 2 | null;
  /** It was written or checked once, and has the same size now. */
  verified: boolean;
}

type FoundFile = Pick<FoundBackup, 'path' | 'bytes' | 'modifiedAt'>;

const MOST_RECORDS = 200;
/** Outside the databases, one of which may be the damaged one that would know. */
const FOLDER_FILENAME = 'backup-folder.txt';

/** Remembers where the nightly backups go. */
export function saveBackupFolder(dataDir: string, folder: string | null): void {
  const file = join(dataDir, FOLDER_FILENAME);
  if (folder === null) rmSync(file, { force: true });
  else writeFileSync(file, folder, { mode: 0o600 });
}

/** The backups that lie where earlier ones were saved, and beside the data directory, newest first. */
export async function findBackups(
  options: { dataDir: string } & Optional<{ extraDirs: string[]; limit: number }>,
): Promise<FoundBackup[]> {
  const { dataDir, extraDirs = [], limit = 10 } = options;
  const layout = layoutFor(dataDir);
  const records = recordedBackups(layout.controlDb);
  const nightlyFolder = readTextIfPresent(join(layout.root, FOLDER_FILENAME))?.trim();
  const folders = new Set([
    ...extraDirs.map((dir) => resolve(dir)),
    dirname(layout.root),
    ...(nightlyFolder ? [nightlyFolder] : []),
    ...records.map(({ path }) => dirname(path)),
  ]);
  // The newest of several records of one file counts.
  const sizes = new Map(
    records.toReversed().flatMap(({ path, bytes }) => (bytes === null ? [] : [[path, bytes]])),
  );
  const files = [...folders].flatMap(backupsIn);
  const newest = files.sort((a, b) =>
    a.modifiedAt < b.modifiedAt ? 1 : a.modifiedAt > b.modifiedAt ? -1 : 0,
  );
  return Promise.all(
    newest.slice(0, limit).map(async (file) => ({
      ...file,
      formatVersion: await formatOf(file.path),
      verified: sizes.get(file.path) === file.bytes,
    })),
  );
}

/** What can't be read remembers nothing. The backups beside it are found all the same. */
function recordedBackups(controlDb: string): { path: string; bytes: number | null }[] {
  return orNothing(() => {
    using db = openToRead(controlDb, 'control');
    return all<{ detail_json: string }>(
      db,
      `SELECT detail_json FROM backup_verification WHERE status = 'ok' AND kind IN ('export', 'verify')
       ORDER BY verified_at DESC LIMIT ${MOST_RECORDS}`,
    ).flatMap(({ detail_json }) => {
      const { archivePath, bytes } = safeJsonObject(detail_json);
      return typeof archivePath === 'string'
        ? [{ path: archivePath, bytes: typeof bytes === 'number' ? bytes : null }]
        : [];
    });
  });
}

function backupsIn(folder: string): FoundFile[] {
  return orNothing(() => readdirSync(folder))
    .filter((name) => name.endsWith(BACKUP_FILE_EXTENSION) && !name.startsWith('.'))
    .flatMap((name) => orNothing(() => fileAt(join(folder, name))));
}

function fileAt(path: string): FoundFile[] {
  const stats = statSync(path);
  return stats.isFile()
    ? [{ path, bytes: stats.size, modifiedAt: new Date(stats.mtimeMs).toISOString() }]
    : [];
}

async function formatOf(path: string): Promise<1 | 2 | null> {
  try {
    return (await readArchiveHead(path)).formatVersion;
  } catch {
    return null;
  }
}
