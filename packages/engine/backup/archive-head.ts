import { open } from 'node:fs/promises';
import { z } from 'zod';
import { parseJson } from '#shared/parse-json.ts';
import { BackupDamagedError } from './backup-errors.ts';
import { resolveChunkBytes, resolveScryptParams } from './backup-keys.ts';

/** How a backup file begins, its name and one zero byte. */
export const BACKUP_MAGIC_V1 = Buffer.from('DRUMEL_BAK_V1\0', 'latin1');
export const BACKUP_MAGIC_V2 = Buffer.from('DRUMEL_BAK_V2\0', 'latin1');

/** The magic and the length of the header. */
export const HEAD_BYTES = 18;
export const MAX_HEADER_BYTES = 65_536;

export const hex = (bytes: number) => z.string().regex(new RegExp(`^[0-9a-f]{${2 * bytes}}$`));

const headerSchema = z.looseObject({
  formatVersion: z.literal(2),
  kdf: z.literal('scrypt'),
  cipher: z.literal('aes-256-gcm-stream'),
  compression: z.literal('gzip'),
  productSlug: z.string(),
  saltHex: hex(32),
  noncePrefixHex: hex(7),
  keyCheckHex: hex(32),
});

export type BackupHeader = z.infer<typeof headerSchema> & {
  N?: number;
  r?: number;
  p?: number;
  chunkBytes?: number;
};

export type ArchiveHead =
  | { formatVersion: 1; header: null; prefix: null }
  /** The prefix is everything before the first chunk, which vouches for it. */
  | { formatVersion: 2; header: BackupHeader; prefix: Buffer };

/** Reads the start of a backup file, which isn't encrypted. */
export async function readArchiveHead(file: string): Promise<ArchiveHead> {
  await using handle = await open(file, 'r');
  const start = await readFrom(handle, 0, HEAD_BYTES);
  if (start.subarray(0, BACKUP_MAGIC_V1.length).equals(BACKUP_MAGIC_V1)) {
    return { formatVersion: 1, header: null, prefix: null };
  }
  if (start.length < HEAD_BYTES || !start.subarray(0, BACKUP_MAGIC_V2.length).equals(BACKUP_MAGIC_V2)) {
    throw new BackupDamagedError('This file is not a Drumel backup (or its start is damaged).');
  }
  const length = start.readUInt32BE(BACKUP_MAGIC_V2.length);
  if (length === 0 || length > MAX_HEADER_BYTES) {
    throw new BackupDamagedError('The backup header length is out of range.');
  }
  const header = await readFrom(handle, HEAD_BYTES, length);
  if (header.length < length) {
    throw new BackupDamagedError('The backup file is incomplete: it ends inside its header.');
  }
  return { formatVersion: 2, header: parseHeaderV2(header), prefix: Buffer.concat([start, header]) };
}

export function parseHeaderV2(bytes: Buffer): BackupHeader {
  const value = parseJson(bytes.toString('utf8'));
  if (value === undefined) throw new BackupDamagedError('The backup header is not readable.');
  const { data } = headerSchema.safeParse(value);
  if (!data) throw new BackupDamagedError('The backup header has unsupported or invalid parameters.');
  const header = data as BackupHeader;
  resolveScryptParams(header);
  resolveChunkBytes(header.chunkBytes);
  return header;
}

async function readFrom(
  handle: Awaited<ReturnType<typeof open>>,
  position: number,
  length: number,
): Promise<Buffer> {
  const buffer = Buffer.alloc(length);
  let filled = 0;
  while (filled < length) {
    const { bytesRead } = await handle.read(buffer, filled, length - filled, position + filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return buffer.subarray(0, filled);
}
