import { createDecipheriv, createHash } from 'node:crypto';
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { z } from 'zod';
import { parseJson } from '#shared/parse-json.ts';
import { BACKUP_MAGIC_V1, HEAD_BYTES, hex, MAX_HEADER_BYTES } from './archive-head.ts';
import { BackupDamagedError, BackupPassphraseError } from './backup-errors.ts';
import { CHUNK_CIPHER, deriveKeyMaterial, type ScryptCost, TAG_BYTES } from './backup-keys.ts';
import { assertManifest, blobShaFromPath, SAFE_GEN_ID_RE } from './backup-manifest.ts';
import type { ArchiveRead, ReadArchiveOptions } from './read-archive.ts';

/** Whole in memory, hence the limits. Nothing writes this format any more. */
const MAX_V1_FILE_BYTES = 603_979_776;
const MAX_V1_UNCOMPRESSED_BYTES = 536_870_912;
const MIN_V1_FILE_BYTES = 36;
const MAX_V1_MANIFEST_BYTES = 16_777_216;
const MAX_V1_PATH_BYTES = 512;

const headerSchema = z.looseObject({
  formatVersion: z.literal(1),
  kdf: z.literal('scrypt'),
  productSlug: z.string(),
  saltHex: hex(32),
  ivHex: hex(12),
});

export async function readArchiveV1(
  archivePath: string,
  passphrase: string,
  { mode, root, beforeWrite }: ReadArchiveOptions,
): Promise<ArchiveRead> {
  if ((await stat(archivePath)).size > MAX_V1_FILE_BYTES) {
    throw new BackupDamagedError(
      'This format 1 backup is larger than format 1 allows, so it cannot be read.',
    );
  }
  const archive = await readFile(archivePath);
  const archiveSha256 = sha256(archive);
  const { manifest: raw, files } = unpackContainerV1((await decryptArchiveV1(archive, passphrase)).container);
  const manifest = assertManifest(raw, 1);
  await beforeWrite?.(manifest);
  let blobCountVerified = 0;
  for (const { relativePath, bytes, sha256: expected } of manifest.files) {
    const content = files.get(relativePath);
    if (!content) throw new BackupDamagedError(`${relativePath} is listed but missing from the backup.`);
    const digest = sha256(content);
    if (content.length !== bytes || digest !== expected) {
      throw new BackupDamagedError(`${relativePath} does not match its recorded digest.`);
    }
    const blob = blobShaFromPath(relativePath);
    if (blob !== null && blob !== digest) {
      throw new BackupDamagedError(`Evidence blob ${relativePath} does not match its name.`);
    }
    if (blob !== null) blobCountVerified += 1;
    if (blob !== null && mode !== 'restore') continue;
    const path = join(root, ...relativePath.split('/'));
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    await writeFile(path, content, { flag: 'wx', mode: 0o600, flush: mode === 'restore' });
  }
  const listed = new Set(manifest.files.map(({ relativePath }) => relativePath));
  const unlisted = [...files.keys()].find((path) => !listed.has(path));
  if (unlisted !== undefined) {
    throw new BackupDamagedError(`The backup holds a file its manifest does not list: ${unlisted}`);
  }
  return { formatVersion: 1, manifest, blobCountVerified, archiveSha256 };
}

export async function decryptArchiveV1(archive: Buffer, passphrase: string) {
  if (archive.length < MIN_V1_FILE_BYTES) {
    throw new BackupDamagedError('Archive is truncated or too small to be a valid backup.');
  }
  if (!archive.subarray(0, BACKUP_MAGIC_V1.length).equals(BACKUP_MAGIC_V1)) {
    throw new BackupDamagedError('This is not a format 1 backup file.');
  }
  const length = archive.readUInt32BE(BACKUP_MAGIC_V1.length);
  if (length === 0 || length > MAX_HEADER_BYTES) {
    throw new BackupDamagedError(`Archive header length (${length}) is out of bounds.`);
  }
  const bodyAt = HEAD_BYTES + length;
  if (bodyAt + TAG_BYTES > archive.length) {
    throw new BackupDamagedError('Archive header extends past end of file.');
  }
  const header = parseHeaderV1(archive.subarray(HEAD_BYTES, bodyAt));
  const key = await deriveKeyMaterial(
    passphrase,
    Buffer.from(header.saltHex, 'hex'),
    header as ScryptCost,
    32,
  );
  return { header, container: decompressed(decrypted(archive, bodyAt, key, header.ivHex)) };
}

function parseHeaderV1(bytes: Buffer): z.infer<typeof headerSchema> {
  const raw = parseJson(bytes.toString('utf8'));
  if (raw === undefined) throw new BackupDamagedError('Archive header JSON is malformed.');
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) {
    throw new BackupDamagedError('Archive header must be a JSON object.');
  }
  const { data } = headerSchema.safeParse(raw);
  if (data) return data;
  throw new BackupDamagedError('Archive header has unsupported parameters or invalid salt/iv.');
}

function decrypted(archive: Buffer, bodyAt: number, key: Buffer, ivHex: string): Buffer {
  try {
    const decipher = createDecipheriv(CHUNK_CIPHER, key, Buffer.from(ivHex, 'hex'), {
      authTagLength: TAG_BYTES,
    });
    decipher.setAAD(archive.subarray(0, bodyAt));
    decipher.setAuthTag(archive.subarray(archive.length - TAG_BYTES));
    const body = archive.subarray(bodyAt, archive.length - TAG_BYTES);
    return Buffer.concat([decipher.update(body), decipher.final()]);
  } catch {
    // This format has no way to tell one from the other.
    throw new BackupPassphraseError(
      'This backup could not be opened: the passphrase is wrong, or the file is damaged.',
    );
  } finally {
    key.fill(0);
  }
}

function decompressed(bytes: Buffer): Buffer {
  try {
    return gunzipSync(bytes, { maxOutputLength: MAX_V1_UNCOMPRESSED_BYTES });
  } catch {
    throw new BackupDamagedError('Archive payload decompression failed.');
  }
}

export function unpackContainerV1(raw: Buffer): { manifest: unknown; files: Map<string, Buffer> } {
  let at = 0;
  const readLength = (field: string) => {
    if (at + 4 > raw.length) throw new BackupDamagedError(`Truncated container while reading ${field}.`);
    at += 4;
    return raw.readUInt32BE(at - 4);
  };
  const readBytes = (length: number, field: string) => {
    if (at + length > raw.length) {
      throw new BackupDamagedError(`Truncated container while reading ${field} (${length} bytes).`);
    }
    at += length;
    return raw.subarray(at - length, at);
  };

  const manifestLength = readLength('manifest length');
  if (manifestLength === 0 || manifestLength > MAX_V1_MANIFEST_BYTES) {
    throw new BackupDamagedError(`Invalid manifest length: ${manifestLength}.`);
  }
  const manifest = parseManifestV1(readBytes(manifestLength, 'manifest JSON'));
  const count = readLength('file count');
  if (count !== manifest.files.length) {
    throw new BackupDamagedError(
      `Container file count (${count}) does not match manifest (${manifest.files.length}).`,
    );
  }
  const files = new Map<string, Buffer>();
  for (let index = 0; index < count; index += 1) {
    const pathLength = readLength(`file[${index}] path length`);
    if (pathLength === 0 || pathLength > MAX_V1_PATH_BYTES) {
      throw new BackupDamagedError(`Invalid relativePath length at index ${index}.`);
    }
    const path = readBytes(pathLength, `file[${index}] path`).toString('utf8');
    if (files.has(path)) throw new BackupDamagedError(`Duplicate archive entry "${path}".`);
    const length = readLength(`file[${index}] data length`);
    files.set(path, Buffer.from(readBytes(length, `file[${index}] data`)));
  }
  if (at < raw.length) {
    throw new BackupDamagedError(`Unexpected trailing data in backup container (${raw.length - at} bytes).`);
  }
  return { manifest, files };
}

function parseManifestV1(bytes: Buffer): { files: unknown[] } {
  const raw = parseJson(bytes.toString('utf8'));
  if (raw === undefined) throw new BackupDamagedError('Backup manifest JSON is malformed.');
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) {
    throw new BackupDamagedError('Backup manifest must be a JSON object.');
  }
  const { success } = manifestSchema.safeParse(raw);
  if (success) return raw as { files: unknown[] };
  throw new BackupDamagedError(
    'Backup manifest is missing required fields or has an unsupported formatVersion.',
  );
}

const manifestSchema = z.looseObject({
  formatVersion: z.literal(1),
  createdAt: z.string(),
  productSlug: z.string(),
  workspaceId: z.string().min(1),
  activeGenerationId: z.string().regex(SAFE_GEN_ID_RE),
  files: z.array(z.unknown()),
  blobCount: z.number(),
  sha256: z.string(),
});

function sha256(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex');
}
