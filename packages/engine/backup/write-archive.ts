import { createHash, randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { Optional } from '#shared/optional.ts';
import { sumOf } from '#shared/sum.ts';
import { BACKUP_MAGIC_V2, type BackupHeader } from './archive-head.ts';
import { deriveKeyMaterial, keyCheck, resolveChunkBytes } from './backup-keys.ts';
import { type BackupManifest, computeManifestSha256 } from './backup-manifest.ts';
import { encryptChunks } from './encrypt-chunks.ts';
import { type BackupProgress, hashingTap } from './read-archive.ts';

export type ArchiveContents = Omit<BackupManifest, 'sha256' | 'formatVersion' | 'productSlug' | 'blobCount'>;

export type WriteArchiveOptions = {
  /** Must not exist yet */
  path: string;
  passphrase: string;
  contents: ArchiveContents;
  /** Where a file of the manifest lies now */
  sourceOf(relativePath: string): string;
} & Optional<{ onProgress(progress: BackupProgress): void; signal: AbortSignal }>;

export interface WrittenArchive {
  manifest: BackupManifest;
  archiveSha256: string;
}

/** Writes an encrypted backup of files that nobody changes meanwhile. Cut short, it leaves nothing behind. */
export async function writeArchive(options: WriteArchiveOptions): Promise<WrittenArchive> {
  const { path, passphrase, contents, sourceOf, onProgress, signal } = options;
  const manifest = withDigest(contents);
  const salt = randomBytes(32);
  const noncePrefix = randomBytes(7);
  const material = await deriveKeyMaterial(passphrase, salt, {});
  const prefix = archivePrefix({
    formatVersion: 2,
    kdf: 'scrypt',
    cipher: 'aes-256-gcm-stream',
    compression: 'gzip',
    productSlug: PRODUCT_SLUG,
    saltHex: salt.toString('hex'),
    noncePrefixHex: noncePrefix.toString('hex'),
    keyCheckHex: keyCheck(material).toString('hex'),
  });
  const keys = { material, noncePrefix, prefix, chunkBytes: resolveChunkBytes() };
  const hash = createHash('sha256');
  try {
    await pipeline(
      [
        container(manifest, sourceOf, onProgress),
        createGzip({ level: 1, chunkSize: 262_144 }),
        (source: AsyncIterable<Buffer>) => encryptChunks(source, keys),
        async function* (frames: AsyncIterable<Buffer>) {
          yield prefix;
          yield* frames;
        },
        hashingTap(hash),
        createWriteStream(path, { flags: 'wx', mode: 0o600 }),
      ],
      { signal },
    );
    await using file = await open(path, 'r+');
    await file.sync();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') await rm(path, { force: true });
    throw error;
  } finally {
    material.fill(0);
  }
  return { manifest, archiveSha256: hash.digest('hex') };
}

function withDigest(contents: ArchiveContents): BackupManifest {
  const manifest = {
    formatVersion: 2 as const,
    productSlug: PRODUCT_SLUG,
    ...contents,
    blobCount: contents.files.filter(({ kind }) => kind === 'evidence_blob').length,
  };
  return { ...manifest, sha256: computeManifestSha256(manifest) };
}

function archivePrefix(header: BackupHeader): Buffer {
  const text = Buffer.from(JSON.stringify(header), 'utf8');
  return Buffer.concat([BACKUP_MAGIC_V2, lengthOf(text), text]);
}

async function* container(
  manifest: BackupManifest,
  sourceOf: WriteArchiveOptions['sourceOf'],
  onProgress: WriteArchiveOptions['onProgress'],
): AsyncGenerator<Buffer> {
  const text = Buffer.from(JSON.stringify(manifest), 'utf8');
  yield lengthOf(text);
  yield text;
  const total = sumOf(manifest.files, ({ bytes }) => bytes);
  let done = 0;
  for (const { relativePath, bytes } of manifest.files) {
    let left = bytes;
    for await (const piece of createReadStream(sourceOf(relativePath), { highWaterMark: 262_144 })) {
      left -= piece.length;
      done += piece.length;
      yield piece;
      onProgress?.({ stage: 'Writing the backup', done, total });
    }
    if (left !== 0) throw new Error(`${relativePath} changed while it was backed up.`);
  }
}

function lengthOf(bytes: Buffer): Buffer {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(bytes.length);
  return length;
}

/** For a folder laid out as a data directory. */
export function sourceIn(root: string): WriteArchiveOptions['sourceOf'] {
  return (relativePath) => join(root, ...relativePath.split('/'));
}
