import { once } from 'node:events';
import { connect as openSocket, type Socket } from 'node:net';
import type { DaemonEvent } from '#shared/daemon-event.ts';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { DAEMON_METHOD_FLAGS } from '#shared/daemon-registry/daemon-methods.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Optional } from '#shared/optional.ts';
import { parseJson } from '#shared/parse-json.ts';
import { type DataDirLayout, layoutFor } from '../storage/data-dir.ts';
import { clientUsesHandshake } from './access-control.ts';
import { readDaemonAuthKey } from './daemon-key.ts';
import { NdjsonFrameDecoder, type OversizedFrame } from './frame-decoder.ts';
import { DaemonFrameTooLargeError } from './frame-too-large-error.ts';
import { runClientHandshake } from './handshake.ts';
import {
  CallNotSentError,
  CallTimedOutError,
  DaemonRefusedError,
  DaemonUnavailableError,
  END_ELEVATED_DAEMON,
} from './link-errors.ts';
import { Listeners } from './listeners.ts';
import { verifySocketTargetOwnership } from './socket-permissions.ts';
import { encodeFrame, MAX_SOCKET_FRAME_BYTES, type WireMessage, type WireResponse } from './wire-messages.ts';

export type DaemonClientOptions = Optional<{
  dataDir: string;
  /** Used in place of the data directory's own socket. */
  socketPath: string;
  handshake: boolean;
  authKeyPath: string;
  /** For ordinary calls that name no time-out of their own. */
  timeoutMs: number;
  skipOwnershipCheck: boolean;
  maxFrameBytes: number;
}>;

/** What follows a method's name: its input, which some methods don't need, and a time-out. */
export type CallArguments<Method extends DaemonMethod> =
  undefined extends DaemonInput<Method>
    ? [input?: DaemonInput<Method>, timeoutMs?: number]
    : [input: DaemonInput<Method>, timeoutMs?: number];

interface PendingCall {
  method: DaemonMethod;
  timer: NodeJS.Timeout;
  resolve: (result: unknown) => void;
  reject: (error: AppError) => void;
}

/** The last one when a file stands in the data directory's place, which the service says better. */
const NOBODY_THERE: ReadonlySet<unknown> = new Set(['ENOENT', 'ECONNREFUSED', 'ENOTDIR']);
const CONNECT_TIMEOUT_MS = 5000;
const CALL_TIMEOUT_MS = 60_000;
/**
 * For methods that run long. A service that dies ends its calls at once, so this only bounds one that hangs; ending
 * sooner would report finished work as failed, and have it done again.
 */
const LONG_CALL_TIMEOUT_MS = HOUR_MS;

/** One connection to the service. It opens with the first call, and after it was lost with the next. */
export class DaemonClient {
  readonly #options: DaemonClientOptions;
  readonly #layout: DataDirLayout;
  readonly #maxFrameBytes: number;
  readonly #events = new Listeners<[event: DaemonEvent]>();
  readonly #closes = new Listeners<[]>();
  readonly #pending = new Map<number, PendingCall>();
  #nextId = 1;
  #attempt: { done: Promise<void>; abort: AbortController } | null = null;
  #connection: Socket | null = null;
  /** Whether anything came back on the current connection. One that ends before that was refused. */
  #answered = false;

  constructor(options: DaemonClientOptions = {}) {
    this.#options = options;
    this.#layout = layoutFor(options.dataDir);
    this.#maxFrameBytes = options.maxFrameBytes ?? MAX_SOCKET_FRAME_BYTES;
  }

  get socketPath(): string {
    return this.#options.socketPath ?? this.#layout.socketPath;
  }

  get connected(): boolean {
    return this.#connection?.destroyed === false;
  }

  /** Calling the answer ends the listening. */
  onEvent(listener: (event: DaemonEvent) => void): () => void {
    return this.#events.add(listener);
  }

  /** Hears when the connection ends by itself, not by `close`. Calling the answer ends the listening. */
  onClose(listener: () => void): () => void {
    return this.#closes.add(listener);
  }

  connect(timeoutMs: number = CONNECT_TIMEOUT_MS): Promise<void> {
    if (this.connected) return Promise.resolve();
    if (this.#attempt) return this.#attempt.done;
    const abort = new AbortController();
    const done = this.#open(timeoutMs, abort.signal).finally(() => {
      if (this.#attempt === attempt) this.#attempt = null;
    });
    const attempt = { done, abort };
    this.#attempt = attempt;
    return done;
  }

  async call<Method extends DaemonMethod>(
    method: Method,
    ...[input, timeoutMs = this.#timeoutOf(method)]: CallArguments<Method>
  ): Promise<DaemonOutput<Method>> {
    await this.connect(Math.min(timeoutMs, CONNECT_TIMEOUT_MS));
    const connection = this.#connection;
    if (!connection || connection.destroyed) throw this.#ended();

    const id = this.#nextId;
    this.#nextId += 1;
    const { line, bytes } = encodeFrame({
      type: 'request',
      id,
      method,
      ...(input !== undefined && { params: input }),
    });
    if (bytes > this.#maxFrameBytes) {
      throw new DaemonFrameTooLargeError('request', bytes, this.#maxFrameBytes, method);
    }
    const answer = Promise.withResolvers<unknown>();
    const timer = setTimeout(() => {
      this.#take(id)?.reject(new CallTimedOutError(method, timeoutMs));
    }, timeoutMs);
    this.#pending.set(id, { method, timer, resolve: answer.resolve, reject: answer.reject });
    connection.write(line, (error) => {
      if (error) this.#take(id)?.reject(this.#ended(new CallNotSentError(method)));
    });
    return answer.promise as Promise<DaemonOutput<Method>>;
  }

  async ping(timeoutMs = 2000): Promise<DaemonOutput<'daemon.ping'>> {
    try {
      return await this.call('daemon.ping', undefined, timeoutMs);
    } catch (error) {
      const silent = error instanceof AppError && error.code === 'timeout' && !this.#answered;
      throw silent && this.connected ? new DaemonRefusedError('no_answer') : error;
    }
  }

  async isReachable(timeoutMs = 1500): Promise<boolean> {
    try {
      await this.ping(timeoutMs);
      return true;
    } catch {
      return false;
    }
  }

  /** Ends the connection now. The next call opens another one. */
  close(): void {
    this.#attempt?.abort.abort();
    this.#attempt = null;
    const connection = this.#connection;
    this.#connection = null;
    this.#failPending(closed);
    connection?.destroy();
  }

  async #open(timeoutMs: number, signal: AbortSignal): Promise<void> {
    let connection: Socket | null = null;
    try {
      if (!this.#options.skipOwnershipCheck) verifySocketTargetOwnership(this.socketPath);
      const key = this.#handshakeKey();
      const started = performance.now();
      connection = openSocket({ path: this.socketPath, signal });
      // An error that comes between two waits must find somebody listening.
      connection.on('error', () => {});
      await untilConnected(connection, timeoutMs);
      let received: Buffer = Buffer.alloc(0);
      if (key) {
        const left = timeoutMs - (performance.now() - started);
        received = await runClientHandshake(connection, key, Math.max(500, left));
      }
      signal.throwIfAborted();
      this.#attach(connection, key !== null, received);
    } catch (error) {
      connection?.destroy();
      if (signal.aborted) throw closed();
      const { code } = error as NodeJS.ErrnoException;
      if (NOBODY_THERE.has(code)) throw new DaemonUnavailableError();
      const isElevated = connection && code === 'EPERM' && process.platform === 'win32';
      throw isElevated ? new DaemonRefusedError('refused', END_ELEVATED_DAEMON) : error;
    }
  }

  /** Null where no handshake is needed. Without a key file no service has ever run on this data directory. */
  #handshakeKey(): Buffer | null {
    if (!(this.#options.handshake ?? clientUsesHandshake())) return null;
    const key = readDaemonAuthKey(this.#options.authKeyPath ?? this.#layout.daemonAuthKeyPath);
    if (!key) throw new DaemonUnavailableError();
    return key;
  }

  #attach(connection: Socket, answered: boolean, received: Buffer): void {
    this.#connection = connection;
    this.#answered = answered;
    // A listener may close the client while later messages of the same chunk still wait.
    const whileCurrent =
      <Message>(handle: (message: Message) => void) =>
      (message: Message) => {
        if (this.#connection === connection) handle(message);
      };
    const decoder = new NdjsonFrameDecoder({
      maxFrameBytes: this.#maxFrameBytes,
      onFrame: whileCurrent((text: string) => this.#receive(text)),
      onOversizedFrame: whileCurrent((frame: OversizedFrame) => this.#receiveOversized(frame)),
    });
    const onEnd = whileCurrent(() => {
      this.#connection = null;
      connection.destroy();
      this.#failPending(() => this.#ended());
      this.#closes.tell();
    });
    connection.on('error', onEnd).on('end', onEnd).on('close', onEnd);
    decoder.push(received);
    connection.on('data', (chunk: Buffer) => decoder.push(chunk)).resume();
  }

  #receive(text: string): void {
    const message = parseMessage(text);
    if (!message) return;
    this.#answered = true;
    if (message.type === 'event') this.#events.tell(message.event);
    if (message.type === 'response') this.#complete(message);
  }

  #complete(response: WireResponse): void {
    const call = this.#take(response.id);
    if (response.ok) call?.resolve(response.result);
    else call?.reject(DaemonFrameTooLargeError.fromWire(response.error) ?? AppError.fromBody(response.error));
  }

  #receiveOversized({ id, bytes }: OversizedFrame): void {
    this.#answered = true;
    const call = id === null ? null : this.#take(id);
    call?.reject(new DaemonFrameTooLargeError('response', bytes, this.#maxFrameBytes, call.method));
  }

  /** Each call ends once: whoever takes it away first says how. */
  #take(id: number): PendingCall | null {
    const call = this.#pending.get(id);
    if (!call) return null;
    clearTimeout(call.timer);
    this.#pending.delete(id);
    return call;
  }

  #failPending(error: () => AppError): void {
    for (const id of [...this.#pending.keys()]) this.#take(id)?.reject(error());
  }

  /** Why the connection no longer serves: it was lost, or the service never wanted it. */
  #ended(lost = new DaemonUnavailableError('Connection to the daemon was lost.')): AppError {
    return this.#answered ? lost : new DaemonRefusedError('refused');
  }

  #timeoutOf(method: DaemonMethod): number {
    if (DAEMON_METHOD_FLAGS[method].longRunning) return LONG_CALL_TIMEOUT_MS;
    return this.#options.timeoutMs ?? CALL_TIMEOUT_MS;
  }
}

function closed(): AppError {
  return new DaemonUnavailableError('Connection to the daemon was closed.');
}

async function untilConnected(connection: Socket, timeoutMs: number): Promise<void> {
  const deadline = AbortSignal.timeout(timeoutMs);
  try {
    await once(connection, 'connect', { signal: deadline });
  } catch (error) {
    throw deadline.aborted
      ? new DaemonUnavailableError('Timed out connecting to the local daemon socket.')
      : error;
  }
}

/** Null for a line that is no message. */
function parseMessage(text: string): WireMessage | null {
  const value = parseJson(text);
  return typeof value === 'object' ? (value as WireMessage | null) : null;
}
