import type { Socket } from 'node:net';

/** The most that the other end may have sent ahead of being read: the largest frame of the handshake. */
const MAX_HANDSHAKE_BUFFER_BYTES = 70;

export class HandshakeIoError extends Error {
  readonly kind: 'closed' | 'socket_error' | 'timeout' | 'oversized';

  constructor(kind: HandshakeIoError['kind'], message: string) {
    super(message);
    this.kind = kind;
  }
}

interface WaitingRead {
  bytes: number;
  allowTrailing: boolean;
  resolve: (frame: Buffer) => void;
  reject: (error: Error) => void;
}

/** Reads frames of known size, all before one deadline. */
export class FrameReader {
  readonly #connection: Socket;
  readonly #timer: NodeJS.Timeout;
  #held: Buffer = Buffer.alloc(0);
  #waiting: WaitingRead | null = null;
  #failure: HandshakeIoError | null = null;

  constructor(connection: Socket, timeoutMs: number) {
    this.#connection = connection;
    this.#timer = setTimeout(
      () => this.#fail('timeout', `the handshake did not finish within ${timeoutMs} ms`),
      timeoutMs,
    );
    connection.on('data', this.#onData);
    connection.on('end', this.#onClosed);
    connection.on('close', this.#onClosed);
    connection.on('error', this.#onError);
    connection.resume();
  }

  /** The next frame. Unless trailing bytes are allowed, the other end must have sent nothing behind it. */
  read(bytes: number, allowTrailing = false): Promise<Buffer> {
    if (this.#failure) return Promise.reject(this.#failure);
    return new Promise((resolve, reject) => {
      this.#waiting = { bytes, allowTrailing, resolve, reject };
      this.#serve();
    });
  }

  /** Leaves the connection paused and without a listener of ours, and gives back what was not read. */
  detach(): Buffer {
    clearTimeout(this.#timer);
    this.#connection.off('data', this.#onData);
    this.#connection.off('end', this.#onClosed);
    this.#connection.off('close', this.#onClosed);
    this.#connection.off('error', this.#onError);
    this.#connection.pause();
    const held = this.#held;
    this.#held = Buffer.alloc(0);
    return held;
  }

  readonly #onData = (chunk: Buffer): void => {
    this.#held = Buffer.concat([this.#held, chunk]);
    this.#serve();
  };

  readonly #onClosed = (): void => this.#fail('closed', 'the connection closed during the handshake');

  readonly #onError = (): void => this.#fail('socket_error', 'the connection failed during the handshake');

  #serve(): void {
    if (this.#failure) return;
    const waiting = this.#waiting;
    const surplus = this.#held.length - (waiting?.bytes ?? MAX_HANDSHAKE_BUFFER_BYTES);
    if (surplus > 0 && !waiting?.allowTrailing) {
      const excess = waiting
        ? 'more than one handshake frame at once'
        : 'a handshake frame larger than allowed';
      this.#fail('oversized', `the other end sent ${excess}`);
    } else if (waiting && surplus >= 0) {
      this.#waiting = null;
      const frame = Buffer.from(this.#held.subarray(0, waiting.bytes));
      this.#held = this.#held.subarray(waiting.bytes);
      waiting.resolve(frame);
    }
  }

  #fail(kind: HandshakeIoError['kind'], message: string): void {
    if (this.#failure) return;
    this.#failure = new HandshakeIoError(kind, message);
    clearTimeout(this.#timer);
    this.#waiting?.reject(this.#failure);
    this.#waiting = null;
  }
}
