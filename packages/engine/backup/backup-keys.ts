import { createHmac, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { BackupPassphraseError } from './backup-errors.ts';

export const CHUNK_CIPHER = 'aes-256-gcm';
export const TAG_BYTES = 16;
export const MIN_SCRYPT_N = 1024;
export const MAX_SCRYPT_N = 262_144;
export const MIN_CHUNK_BYTES = 1024;
export const MAX_CHUNK_BYTES = 16_777_216;
export const MAX_CHUNKS = 4_294_967_295;

const DEFAULT_CHUNK_BYTES = 1_048_576;
/** Fixed for good: every backup's key check is made with it. */
const KEY_CHECK_LABEL = 'drumel-backup-key-check-v2';

export type ScryptCost = Optional<{ N: number; r: number; p: number }>;

/** What a backup's key is made with; refuses what would cost too little, or more than any computer has. */
export function resolveScryptParams({
  N = 16_384,
  r = 8,
  p = 1,
}: ScryptCost): Required<Pick<ScryptOptions, 'N' | 'r' | 'p' | 'maxmem'>> {
  const isPowerOfTwo = isWholeIn(N, MIN_SCRYPT_N, MAX_SCRYPT_N) && Number.isInteger(Math.log2(N));
  if (!isPowerOfTwo) {
    throw refused(`Invalid scrypt cost N=${N}; must be a power of 2 between 1024 and 262144.`);
  }
  if (!isWholeIn(r, 1, 16)) {
    throw refused(`Invalid scrypt block size r=${r}; must be an integer in 1..16.`);
  }
  if (!isWholeIn(p, 1, 8)) {
    throw refused(`Invalid scrypt parallelization p=${p}; must be an integer in 1..8.`);
  }
  return { N, r, p, maxmem: Math.max(67_108_864, 128 * N * r * 2 + 16_777_216) };
}

export function resolveChunkBytes(chunkBytes = DEFAULT_CHUNK_BYTES): number {
  if (isWholeIn(chunkBytes, MIN_CHUNK_BYTES, MAX_CHUNK_BYTES)) return chunkBytes;
  throw refused(`Chunk size ${chunkBytes} is out of range (1024..16777216 bytes).`);
}

/** 32 bytes to encrypt with, and 32 to recognise the passphrase by. Takes long on purpose, off the event loop. */
export function deriveKeyMaterial(
  passphrase: string,
  salt: Uint8Array,
  cost: ScryptCost,
  length = 64,
): Promise<Buffer> {
  const params = resolveScryptParams(cost);
  const secret = Buffer.from(passphrase, 'utf8');
  return new Promise((resolve, reject) => {
    scrypt(secret, salt, length, params, (error, material) => {
      secret.fill(0);
      if (error) reject(error);
      else resolve(material);
    });
  });
}

export function keyCheck(material: Buffer): Buffer {
  return createHmac('sha256', material.subarray(32)).update(KEY_CHECK_LABEL, 'utf8').digest();
}

/** Tells a wrong passphrase apart from damage, before anything is decrypted. */
export function assertKeyCheck(material: Buffer, expectedHex: string): void {
  if (timingSafeEqual(keyCheck(material), Buffer.from(expectedHex, 'hex'))) return;
  material.fill(0);
  throw new BackupPassphraseError();
}

/** Each chunk has its own place in it, and the last one a mark: none can be moved, dropped or repeated unnoticed. */
export function nonceFor(prefix: Uint8Array, counter: number, isLast: boolean): Buffer {
  const nonce = Buffer.alloc(12);
  nonce.set(prefix.subarray(0, 7));
  nonce.writeUInt32BE(counter, 7);
  nonce[11] = isLast ? 1 : 0;
  return nonce;
}

function isWholeIn(value: unknown, least: number, most: number): boolean {
  return Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most;
}

function refused(message: string): AppError {
  return new AppError('invalid_input', message);
}
