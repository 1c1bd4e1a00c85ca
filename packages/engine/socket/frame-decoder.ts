import { MAX_SOCKET_FRAME_BYTES } from './wire-messages.ts';

/** What is still known of a message that was over the limit and so was dropped. */
export interface OversizedFrame {
  bytes: number;
  id: number | null;
  method: string | null;
}

export interface FrameDecoderOptions {
  maxFrameBytes?: number;
  /** Receives each message as text. */
  onFrame: (text: string) => void;
  onOversizedFrame: (frame: OversizedFrame) => void;
}

const LINE_FEED = 0x0a;
/** Kept from the start of an oversized message, to read its id and method. */
const HEAD_BYTES = 512;

/** Cuts received bytes into messages, holding no more of one than the limit allows. */
export class NdjsonFrameDecoder {
  readonly #options: FrameDecoderOptions;
  readonly #maxFrameBytes: number;
  #held: Buffer[] = [];
  #heldBytes = 0;
  /** The oversized line that is passing by. */
  #dropping: { head: Buffer; bytes: number } | null = null;

  constructor(options: FrameDecoderOptions) {
    this.#options = options;
    this.#maxFrameBytes = options.maxFrameBytes ?? MAX_SOCKET_FRAME_BYTES;
  }

  get bufferedBytes(): number {
    return this.#heldBytes;
  }

  push(chunk: Buffer): void {
    let start = 0;
    // Splitting comes before decoding: a character cut in two by a chunk's end is whole again by its line's end.
    for (let end = chunk.indexOf(LINE_FEED); end !== -1; end = chunk.indexOf(LINE_FEED, start)) {
      this.#append(chunk.subarray(start, end));
      this.#finishLine();
      start = end + 1;
    }
    this.#append(chunk.subarray(start));
  }

  reset(): void {
    this.#held = [];
    this.#heldBytes = 0;
    this.#dropping = null;
  }

  #append(piece: Buffer): void {
    if (piece.length === 0) return;
    if (this.#dropping) {
      this.#dropping.bytes += piece.length;
      return;
    }
    const bytes = this.#heldBytes + piece.length;
    if (bytes <= this.#maxFrameBytes) {
      this.#held.push(piece);
      this.#heldBytes = bytes;
      return;
    }
    const head = Buffer.concat([...this.#held, piece], Math.min(bytes, HEAD_BYTES));
    this.reset();
    this.#dropping = { head, bytes };
  }

  #finishLine(): void {
    const held = this.#held;
    const dropped = this.#dropping;
    this.reset();
    if (dropped) {
      const envelope = sniffFrameEnvelope(dropped.head.toString());
      this.#options.onOversizedFrame({ bytes: dropped.bytes, ...envelope });
      return;
    }
    const line = held.length === 1 ? held[0]! : Buffer.concat(held);
    const text = line.toString().trim();
    if (text !== '') this.#options.onFrame(text);
  }
}

/** Reads a message's id and method from its first characters. Those inside its payload are never taken for them. */
export function sniffFrameEnvelope(head: string): { id: number | null; method: string | null } {
  const envelope = head.split(/"(?:params|result|error|event)"\s*:/, 1)[0]!;
  const id = /"id"\s*:\s*(\d{1,15})\s*[,}]/.exec(envelope)?.[1];
  const method = /"method"\s*:\s*"([A-Za-z][\w.-]{0,63})"/.exec(envelope)?.[1];
  return { id: id === undefined ? null : Number(id), method: method ?? null };
}
