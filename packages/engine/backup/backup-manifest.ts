/*
 * Describes what a backup holds and decides whether such a description can be accepted. On
 * reading, assertManifest takes parsed JSON through three steps in a fixed order: the shape, then
 * the contents against each other and the digest, and last the removal of unknown members. Each
 * later step relies on the one before. The path functions tie a file's kind to its place, so a
 * path that is neither one of the four stores nor an evidence blob is refused.
 */
import { createHash } from 'node:crypto';
import type { StoreKey } from '../storage/refusals.ts';
import { BackupDamagedError } from './backup-errors.ts';

export type BackupFileKind = 'sqlite_db' | 'evidence_blob';

export interface BackupFile {
  relativePath: string;
  kind: BackupFileKind;
  bytes: number;
  sha256: string;
}

export interface BackupManifest {
  formatVersion: 1 | 2;
  createdAt: string;
  appVersion?: string | null;
  productSlug: string;
  workspaceId: string;
  activeGenerationId: string;
  /** Format 1 has none. */
  schemaVersions?: Record<StoreKey, number>;
  files: BackupFile[];
  blobCount: number;
  /** Evidence that was missing already when the backup was made */
  missingBlobs?: string[];
  sha256: string;
}

/**
 * Such an id becomes a folder name in storeRelativePath, so dots and slashes are kept out: '../x'
 * can't pass.
 */
export const SAFE_GEN_ID_RE = /^[A-Za-z0-9_-]{1,64}$/;
/**
 * The \1 makes the name begin with the two digits of its folder: a 64-digit name starting with ab
 * fits under evidence_blobs/ab, one starting with cd doesn't.
 */
const BLOB_REL_PATH_RE = /^evidence_blobs\/([0-9a-f]{2})\/(\1[0-9a-f]{62})$/;

export const BACKUP_STORES = ['control', 'dfs', 'gsc', 'workspace'] as const satisfies StoreKey[];

export function storeRelativePath(store: StoreKey, activeGenerationId: string): string {
  return store === 'workspace' ? `generations/${activeGenerationId}/workspace.db` : `${store}.db`;
}

export function blobRelativePath(sha256: string): string {
  return `evidence_blobs/${sha256.slice(0, 2)}/${sha256}`;
}

export function blobShaFromPath(relativePath: string): string | null {
  return BLOB_REL_PATH_RE.exec(relativePath)?.[2] ?? null;
}

/** Null for everything that may not travel in a backup. */
export function allowedArchivePathKind(
  relativePath: string,
  activeGenerationId: string,
): BackupFileKind | null {
  // Paths are compared whole with the four that the active generation allows, so the workspace.db
  // of another generation is refused.
  if (BACKUP_STORES.some((store) => storeRelativePath(store, activeGenerationId) === relativePath)) {
    return 'sqlite_db';
  }
  return blobShaFromPath(relativePath) === null ? null : 'evidence_blob';
}

/** Over the manifest's members in this order, as compact JSON, without its own digest. */
export function computeManifestSha256(manifest: Omit<BackupManifest, 'sha256'>): string {
  const { formatVersion, createdAt, productSlug, workspaceId, activeGenerationId, files, blobCount } =
    manifest;
  // The order of the members and the defaults for absent ones decide the text that is hashed, so a
  // change to either makes existing backups fail. File entries go in as they stand, unknown
  // members included; of the manifest itself only the members named here count.
  const members =
    formatVersion === 1
      ? { formatVersion, createdAt, productSlug, workspaceId, activeGenerationId, files, blobCount }
      : {
          formatVersion,
          createdAt,
          appVersion: manifest.appVersion ?? null,
          productSlug,
          workspaceId,
          activeGenerationId,
          schemaVersions: manifest.schemaVersions ?? null,
          files,
          blobCount,
          missingBlobs: manifest.missingBlobs ?? [],
        };
  return createHash('sha256').update(JSON.stringify(members), 'utf8').digest('hex');
}

export function validateManifestShape(raw: unknown, formatVersion: 1 | 2): BackupManifest {
  if (!isObject(raw)) throw new BackupDamagedError('The backup manifest is not an object.');
  // The order matters: the generation id is known to be text before it is tested against the
  // pattern. blobCount may be any number here, as manifestProblems compares it with the entries it
  // counts.
  const hasFields =
    raw.formatVersion === formatVersion &&
    [raw.createdAt, raw.productSlug, raw.workspaceId, raw.activeGenerationId, raw.sha256].every(isText) &&
    raw.workspaceId !== '' &&
    SAFE_GEN_ID_RE.test(raw.activeGenerationId as string) &&
    Array.isArray(raw.files) &&
    typeof raw.blobCount === 'number';
  if (!hasFields) throw new BackupDamagedError('The backup manifest is missing required fields.');
  // `kind` isn't looked at here; manifestProblems compares it with the kind that the path allows.
  const isEntry = (file: unknown) =>
    isObject(file) && isText(file.relativePath) && isText(file.sha256) && isCount(file.bytes);
  if (!(raw.files as unknown[]).every(isEntry)) {
    throw new BackupDamagedError('The backup manifest has an invalid file entry.');
  }
  if (formatVersion === 2) {
    const versions = raw.schemaVersions;
    if (!isObject(versions) || !BACKUP_STORES.every((store) => Number.isSafeInteger(versions[store]))) {
      throw new BackupDamagedError('The backup manifest has no schema versions.');
    }
    const { missingBlobs } = raw;
    // An absent list is allowed and later read as an empty one; null is refused.
    if (missingBlobs !== undefined && !(Array.isArray(missingBlobs) && missingBlobs.every(isText))) {
      throw new BackupDamagedError('The backup manifest has an invalid missing-blob list.');
    }
  }
  return raw as unknown as BackupManifest;
}

/** Everything wrong with a manifest of the right shape. */
export function manifestProblems(manifest: BackupManifest): string[] {
  // Problems are gathered rather than thrown one by one, so the error can name them all.
  const problems: string[] = [];
  const { files, blobCount, activeGenerationId } = manifest;
  if (computeManifestSha256(manifest) !== manifest.sha256) {
    problems.push('The manifest digest does not match its contents.');
  }
  const seen = new Set<string>();
  let blobs = 0;
  for (const { relativePath, kind, sha256 } of files) {
    if (seen.has(relativePath)) problems.push(`Duplicate manifest entry: ${relativePath}`);
    seen.add(relativePath);
    const allowed = allowedArchivePathKind(relativePath, activeGenerationId);
    if (allowed === null) {
      problems.push(disallowedPath(relativePath));
      continue;
    }
    if (kind !== allowed) problems.push(`Manifest entry "${relativePath}" has unexpected kind "${kind}".`);
    if (allowed !== 'evidence_blob') continue;
    // Blobs are counted by path, not by what `kind` claims, and a repeated entry counts twice: one
    // blob listed two times with a blobCount of 2 gives the duplicate problem but no wrong count.
    blobs += 1;
    if (blobShaFromPath(relativePath) !== sha256) {
      problems.push(`Evidence blob ${relativePath} is recorded with a digest that does not match its name.`);
    }
  }
  if (blobs !== blobCount) {
    problems.push(`Manifest blobCount (${blobCount}) does not match its blob entries (${blobs}).`);
  }
  return problems;
}

export function assertManifest(raw: unknown, formatVersion: 1 | 2): BackupManifest {
  const manifest = validateManifestShape(raw, formatVersion);
  const problems = manifestProblems(manifest);
  if (problems.length > 0) throw new BackupDamagedError(problems.join(' '));
  return withoutUnknown(manifest);
}

/** A backup may say more than this version knows. Its digest covers that too, so this comes after the checks. */
function withoutUnknown(manifest: BackupManifest): BackupManifest {
  const { formatVersion, createdAt, productSlug, workspaceId, activeGenerationId, blobCount, sha256 } =
    manifest;
  const files = manifest.files.map(({ relativePath, kind, bytes, sha256 }) => ({
    relativePath,
    kind,
    bytes,
    sha256,
  }));
  const known = {
    formatVersion,
    createdAt,
    productSlug,
    workspaceId,
    activeGenerationId,
    files,
    blobCount,
    sha256,
  };
  if (formatVersion === 1) return known;
  // Present for certain, since validateManifestShape demands all four versions for format 2.
  const { control, dfs, gsc, workspace } = manifest.schemaVersions!;
  return {
    ...known,
    appVersion: isText(manifest.appVersion) ? manifest.appVersion : null,
    schemaVersions: { control, dfs, gsc, workspace },
    missingBlobs: manifest.missingBlobs ?? [],
  };
}

export function disallowedPath(relativePath: string): string {
  return `Disallowed file path inside the backup: ${relativePath}`;
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

/**
 * Zero passes, as a file may be empty; fractions, negative numbers and values beyond 2^53 − 1
 * don't.
 */
function isCount(value: unknown): boolean {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}
