import { createDecipheriv } from 'node:crypto';
import { Transform, type TransformCallback } from 'node:stream';
import type { BackupHeader } from './archive-head.ts';
import { BackupDamagedError } from './backup-errors.ts';
import { CHUNK_CIPHER, MAX_CHUNKS, nonceFor, resolveChunkBytes, TAG_BYTES } from './backup-keys.ts';
import { type ByteMeter, ByteQueue } from './byte-queue.ts';

/** Ciphertext in, plaintext out. Nothing passes before its tag has been verified. */
export class ChunkDecryptor extends Transform {
  readonly #prefix: Buffer;
  readonly #noncePrefix: Buffer;
  readonly #material: Buffer;
  readonly #pending: ByteQueue;
  readonly #frameBytes: number;
  #counter = 0;
  /** Ciphertext taken in so far */
  bytesIn = 0;

  /** Takes over the key material, and wipes it when done. */
  constructor(header: BackupHeader, prefix: Buffer, material: Buffer, meter?: ByteMeter) {
    super();
    this.#prefix = prefix;
    this.#noncePrefix = Buffer.from(header.noncePrefixHex, 'hex');
    this.#material = material;
    this.#pending = new ByteQueue(meter);
    this.#frameBytes = resolveChunkBytes(header.chunkBytes) + TAG_BYTES;
  }

  override _transform(bytes: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    this.bytesIn += bytes.length;
    this.#pending.push(bytes);
    passing(done, () => {
      // A whole frame may still be the last one, so it waits for what follows.
      while (this.#pending.length > this.#frameBytes) this.#pass(this.#frameBytes, false);
    });
  }

  override _flush(done: TransformCallback): void {
    passing(done, () => {
      const trailingBytes = this.#pending.length;
      if (trailingBytes < TAG_BYTES || trailingBytes >= this.#frameBytes) {
        throw new BackupDamagedError('The backup file is incomplete: it ends before its last part.', {
          trailingBytes,
        });
      }
      this.#pass(trailingBytes, true);
      this.#material.fill(0);
    });
  }

  override _destroy(error: Error | null, done: (error?: Error | null) => void): void {
    this.#material.fill(0);
    this.#pending.clear();
    done(error);
  }

  #pass(frameBytes: number, isLast: boolean): void {
    if (this.#counter > MAX_CHUNKS) {
      throw new BackupDamagedError('The backup has more chunks than its format allows.');
    }
    const frame = this.#pending.take(frameBytes);
    const nonce = nonceFor(this.#noncePrefix, this.#counter, isLast);
    const decipher = createDecipheriv(CHUNK_CIPHER, this.#material.subarray(0, 32), nonce, {
      authTagLength: TAG_BYTES,
    });
    decipher.setAAD(this.#prefix);
    decipher.setAuthTag(frame.subarray(frameBytes - TAG_BYTES));
    const plain = decipher.update(frame.subarray(0, frameBytes - TAG_BYTES));
    try {
      decipher.final();
    } catch {
      plain.fill(0);
      throw new BackupDamagedError(
        isLast
          ? 'The backup file is incomplete or damaged at its end (its last part failed authentication).'
          : `The backup file is damaged (part ${this.#counter + 1} failed authentication).`,
        { chunk: this.#counter },
      );
    }
    this.#counter += 1;
    this.push(plain);
  }
}

function passing(done: TransformCallback, work: () => void): void {
  try {
    work();
    done();
  } catch (error) {
    done(error as Error);
  }
}
