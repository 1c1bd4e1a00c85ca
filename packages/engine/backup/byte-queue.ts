/** Told of every byte that enters or leaves, so that a caller can see how much is held in memory. */
export interface ByteMeter {
  add(bytes: number): void;
  subtract(bytes: number): void;
}

/** Bytes in the order in which they came, handed out in slices of any length. */
export class ByteQueue {
  readonly #meter: ByteMeter | undefined;
  #pieces: Buffer[] = [];
  /** How far the first piece has been read */
  #offset = 0;
  #length = 0;

  constructor(meter?: ByteMeter) {
    this.#meter = meter;
  }

  get length(): number {
    return this.#length;
  }

  push(bytes: Buffer): void {
    if (bytes.length === 0) return;
    this.#pieces.push(bytes);
    this.#length += bytes.length;
    this.#meter?.add(bytes.length);
  }

  /** Exactly so many bytes, in an area of their own. */
  take(count: number): Buffer {
    if (count > this.#length) throw new Error('ByteQueue underflow');
    const taken = Buffer.allocUnsafe(count);
    for (let filled = 0; filled < count; ) {
      const part = this.#fromFirst(count - filled);
      part.copy(taken, filled);
      filled += part.length;
    }
    return taken;
  }

  /** At most so many bytes, without copying where one piece has them all. */
  takeUpTo(most: number): Buffer {
    const count = Math.min(most, this.#length);
    const first = this.#pieces[0];
    return first && first.length - this.#offset >= count ? this.#fromFirst(count) : this.take(count);
  }

  clear(): void {
    this.#meter?.subtract(this.#length);
    this.#pieces = [];
    this.#offset = 0;
    this.#length = 0;
  }

  #fromFirst(most: number): Buffer {
    const first = this.#pieces[0]!;
    const part = first.subarray(this.#offset, this.#offset + most);
    this.#offset += part.length;
    if (this.#offset === first.length) {
      this.#pieces.shift();
      this.#offset = 0;
    }
    this.#length -= part.length;
    this.#meter?.subtract(part.length);
    return part;
  }
}
