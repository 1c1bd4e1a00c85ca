import { createCipheriv } from 'node:crypto';
import { CHUNK_CIPHER, nonceFor, TAG_BYTES } from './backup-keys.ts';
import { ByteQueue } from './byte-queue.ts';

export interface ChunkKeys {
  material: Buffer;
  noncePrefix: Buffer;
  /** Everything that stands before the first chunk, which each of them vouches for */
  prefix: Buffer;
  chunkBytes: number;
}

/** Plaintext in, frames out. A text that ends on a chunk's border ends with an empty frame. */
export async function* encryptChunks(
  source: AsyncIterable<Buffer>,
  { material, noncePrefix, prefix, chunkBytes }: ChunkKeys,
): AsyncGenerator<Buffer> {
  const pending = new ByteQueue();
  let counter = 0;
  const frame = (length: number, isLast: boolean) => {
    const nonce = nonceFor(noncePrefix, counter++, isLast);
    const cipher = createCipheriv(CHUNK_CIPHER, material.subarray(0, 32), nonce, {
      authTagLength: TAG_BYTES,
    });
    cipher.setAAD(prefix);
    return Buffer.concat([cipher.update(pending.take(length)), cipher.final(), cipher.getAuthTag()]);
  };
  for await (const bytes of source) {
    pending.push(bytes);
    while (pending.length >= chunkBytes) yield frame(chunkBytes, false);
  }
  yield frame(pending.length, true);
}
