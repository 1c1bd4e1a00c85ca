import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { integrityProblems, openToRead } from '../storage/generations/check-generation.ts';
import { readUserVersion } from '../storage/inspect-schema.ts';
import { all, get } from '../storage/query.ts';
import type { StoreKey } from '../storage/refusals.ts';
import { collectBlobRefsFromDb } from '../storage/workspace/blob-references.ts';
import { BACKUP_STORES, type BackupManifest, storeRelativePath } from './backup-manifest.ts';
import { type BackupSummary, type StoreFiles, summariseContents, tooNewStores } from './backup-stores.ts';
import type { ArchiveRead } from './read-archive.ts';

export interface ExtractedCheck {
  /** Whether each is whole, by the database's place in the backup */
  dbIntegrity: Record<string, boolean>;
  /** Null unless all four could be read */
  schemaVersions: Record<StoreKey, number> | null;
  /** Null when anything is wrong */
  contents: BackupSummary | null;
  errors: string[];
  /** What a person should know, but that keeps nobody from restoring */
  warnings: string[];
  restorable: boolean;
}

const MOST_ROWS_QUOTED = 5;

/** Whether the files of a backup, unpacked below a folder, are whole, belong together and can be opened here. */
export function checkExtracted(
  root: string,
  { formatVersion, manifest }: Pick<ArchiveRead, 'formatVersion' | 'manifest'>,
): ExtractedCheck {
  const { dbIntegrity, errors, schemaVersions, referencedBlobs } = checkExtractedDatabases(root, manifest);
  const warnings: string[] = [];
  const missingBlobs = new Set(manifest.missingBlobs ?? []);
  const packed = manifest.files.filter(({ kind }) => kind === 'evidence_blob').map(({ sha256 }) => sha256);
  const uncovered = referencedBlobs.difference(new Set(packed)).difference(missingBlobs).size;
  if (uncovered > 0) {
    // The earlier format had no way to tell that a file was missing already.
    (formatVersion === 1 ? warnings : errors).push(
      `${uncovered} evidence file(s) the workspace refers to are not in the backup.`,
    );
  }
  if (missingBlobs.size > 0) {
    warnings.push(
      `${missingBlobs.size} evidence file(s) were already missing from the data directory when this backup was made; the records that point at them are kept.`,
    );
  }
  const tooNew = tooNewStores(schemaVersions ?? manifest.schemaVersions ?? {});
  for (const { store, version, supported } of tooNew) {
    warnings.push(
      `${store}.db is at schema version ${version}; this version of ${PRODUCT_NAME} reads up to ${supported}. Update ${PRODUCT_NAME} before restoring this backup.`,
    );
  }
  const contents = errors.length === 0 ? summaryOrError(root, manifest, errors) : null;
  const restorable = errors.length === 0 && tooNew.length === 0;
  return { dbIntegrity, schemaVersions, contents, errors, warnings, restorable };
}

function summaryOrError(root: string, manifest: BackupManifest, errors: string[]): BackupSummary | null {
  try {
    return summariseContents(storeFiles(root, manifest.activeGenerationId));
  } catch (error) {
    errors.push(`Could not read what the backup holds: ${plainErrorMessage(error)}`);
    return null;
  }
}

export function storeFiles(root: string, activeGenerationId: string): StoreFiles {
  const path = (store: StoreKey) => join(root, storeRelativePath(store, activeGenerationId));
  return { control: path('control'), dfs: path('dfs'), gsc: path('gsc'), workspace: path('workspace') };
}

/** Never throws for a bad database: one run tells of all four. */
export function checkExtractedDatabases(root: string, manifest: BackupManifest) {
  const dbIntegrity: Record<string, boolean> = {};
  const errors: string[] = [];
  const versions: Partial<Record<StoreKey, number>> = {};
  let referencedBlobs = new Set<string>();
  for (const store of BACKUP_STORES) {
    const path = storeRelativePath(store, manifest.activeGenerationId);
    const file = join(root, path);
    if (!existsSync(file)) {
      dbIntegrity[path] = false;
      errors.push(`${path} is missing from the backup.`);
      continue;
    }
    const problems: string[] = [];
    try {
      using db = openToRead(file, store);
      problems.push(...soundnessProblems(db));
      const version = readUserVersion(db);
      versions[store] = version;
      const recorded = manifest.schemaVersions?.[store];
      if (recorded !== undefined && recorded !== version) {
        problems.push(`schema version is ${version}, but the backup recorded ${recorded}`);
      }
      if (store === 'control') problems.push(...authorityProblems(db, manifest));
      if (store === 'workspace') {
        problems.push(...identityProblems(db, manifest));
        referencedBlobs = collectBlobRefsFromDb(db);
      }
    } catch (error) {
      problems.push(plainErrorMessage(error));
    }
    dbIntegrity[path] = problems.length === 0;
    errors.push(...problems.map((problem) => `${path}: ${problem}`));
  }
  const { control, dfs, gsc, workspace } = versions;
  const isRead = control !== undefined && dfs !== undefined && gsc !== undefined && workspace !== undefined;
  const schemaVersions = isRead ? { control, dfs, gsc, workspace } : null;
  return { dbIntegrity, errors, schemaVersions, referencedBlobs };
}

function soundnessProblems(db: DatabaseSync): string[] {
  const damage = integrityProblems(db);
  const violations = all(db, 'PRAGMA foreign_key_check').length;
  return [
    ...(damage.length > 0 ? [`integrity_check failed: ${damage.slice(0, MOST_ROWS_QUOTED).join('; ')}`] : []),
    ...(violations > 0 ? [`foreign_key_check reported ${violations} violation(s)`] : []),
  ];
}

function authorityProblems(db: DatabaseSync, manifest: BackupManifest): string[] {
  const authority = get<{ workspace_id: string; active_generation_id: string }>(
    db,
    'SELECT workspace_id, active_generation_id FROM workspace_authority WHERE id = 1',
  );
  if (!authority) return ['has no workspace record'];
  return [
    ...(authority.workspace_id === manifest.workspaceId ? [] : [OTHER_WORKSPACE]),
    ...(authority.active_generation_id === manifest.activeGenerationId
      ? []
      : ['points at a different generation than the manifest says']),
  ];
}

function identityProblems(db: DatabaseSync, manifest: BackupManifest): string[] {
  const stored = (key: string) =>
    get<{ value: string }>(db, 'SELECT value FROM workspace_meta WHERE key = :key', { key })?.value;
  return [
    ...(stored('workspace.id') === manifest.workspaceId ? [] : [OTHER_WORKSPACE]),
    ...(stored('workspace.generation_id') === manifest.activeGenerationId
      ? []
      : ['carries a different generation id than the manifest says']),
  ];
}

const OTHER_WORKSPACE = 'belongs to a different workspace than the manifest says';
