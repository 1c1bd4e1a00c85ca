import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';
import type { Optional } from '#shared/optional.ts';
import { type BackupHeader, readArchiveHead } from './archive-head.ts';
import { BackupDamagedError } from './backup-errors.ts';
import { assertKeyCheck, deriveKeyMaterial } from './backup-keys.ts';
import type { BackupManifest } from './backup-manifest.ts';
import type { ByteMeter } from './byte-queue.ts';
import { ChunkDecryptor } from './chunk-decryptor.ts';
import { type Extracted, extractContainer, type ReadMode } from './extract-container.ts';
import { readArchiveV1 } from './read-archive-v1.ts';

export interface BackupProgress {
  stage: string;
  done: number;
  total: number;
}

/** Who waits for the work hears how far it is, and can have it broken off. */
export interface Watching {
  onProgress(progress: BackupProgress): void;
  signal: AbortSignal;
}

export type ReadArchiveOptions = {
  mode: ReadMode;
  /** The folder to write into */
  root: string;
} & Optional<{
  /** Called once the manifest has passed its own checks, before anything is written. What it throws ends the read. */
  beforeWrite(manifest: BackupManifest): void | Promise<void>;
  meter: ByteMeter;
}> &
  Optional<Watching>;

export interface ArchiveRead extends Extracted {
  formatVersion: 1 | 2;
  /** The hash of every byte of the file */
  archiveSha256: string;
}

/** Reads and checks a whole backup, of either format. A wrong passphrase is told before anything is written. */
export async function readArchive(
  archivePath: string,
  passphrase: string,
  options: ReadArchiveOptions,
): Promise<ArchiveRead> {
  const { formatVersion, header, prefix } = await readArchiveHead(archivePath);
  if (formatVersion === 1) return readArchiveV1(archivePath, passphrase, options);
  const material = await openDecryption(header, passphrase);
  const { mode, root, meter, signal, beforeWrite, onProgress } = options;
  const hash = createHash('sha256').update(prefix);
  let extracted: Extracted | undefined;
  await pipeline(
    [
      createReadStream(archivePath, { start: prefix.length, highWaterMark: 262_144 }),
      hashingTap(hash),
      new ChunkDecryptor(header, prefix, material, meter),
      createGunzip({ chunkSize: 65_536 }),
      async (source: AsyncIterable<Buffer>) => {
        extracted = await extractContainer(source, {
          mode,
          root,
          meter,
          onManifest: beforeWrite,
          onProgress: (done, total) => onProgress?.({ stage: 'Reading the backup', done, total }),
        });
      },
    ],
    { signal },
  );
  if (!extracted) throw new BackupDamagedError('The backup ended before its contents could be read.');
  return { formatVersion: 2, ...extracted, archiveSha256: hash.digest('hex') };
}

/** The key material, once it is known that the passphrase is the right one. */
export async function openDecryption(header: BackupHeader, passphrase: string): Promise<Buffer> {
  const material = await deriveKeyMaterial(passphrase, Buffer.from(header.saltHex, 'hex'), header);
  assertKeyCheck(material, header.keyCheckHex);
  return material;
}

/** Passes everything on, and counts it into the digest. */
export function hashingTap(hash: Hash) {
  return async function* (source: AsyncIterable<Buffer>) {
    for await (const bytes of source) {
      hash.update(bytes);
      yield bytes;
    }
  };
}
