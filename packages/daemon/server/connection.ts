import type { Socket } from 'node:net';
import { NdjsonFrameDecoder } from '#engine/socket/frame-decoder.ts';
import { DaemonFrameTooLargeError } from '#engine/socket/frame-too-large-error.ts';
import {
  encodeFrame,
  MAX_SOCKET_FRAME_BYTES,
  type WireMessage,
  type WireResponse,
} from '#engine/socket/wire-messages.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';

/** A client that reads nothing must not fill the service's memory. */
const MAX_UNREAD_BYTES = 8 * MAX_SOCKET_FRAME_BYTES;

type Answer = (method: string, params: unknown) => Promise<unknown>;

/** One checked client of the socket: takes its requests and gives each exactly one answer. */
export class Connection {
  readonly #socket: Socket;
  readonly #answer: Answer;
  readonly #open = new Set<Promise<void>>();

  constructor(socket: Socket, answer: Answer) {
    this.#socket = socket;
    this.#answer = answer;
    const decoder = new NdjsonFrameDecoder({
      onFrame: (text) => this.#receive(text),
      onOversizedFrame: ({ bytes, id, method }) => {
        const error = new DaemonFrameTooLargeError(
          'request',
          bytes,
          MAX_SOCKET_FRAME_BYTES,
          method ?? undefined,
        );
        if (id !== null) this.#fail(id, error);
      },
    });
    socket.on('data', (chunk: Buffer) => decoder.push(chunk));
    socket.resume();
  }

  send(message: WireMessage): void {
    this.#write(encodeFrame(message).line);
  }

  /** Ends once what is being answered has been sent, or when the time is up: a client need not read it. */
  async close(withinMs: number): Promise<void> {
    this.#socket.pause();
    const timeUp = new Promise((resolve) => setTimeout(resolve, withinMs).unref());
    await Promise.race([this.#sendLastAnswers(), timeUp]);
    this.#socket.destroy();
  }

  async #sendLastAnswers(): Promise<void> {
    await Promise.all(this.#open);
    await new Promise<void>((resolve) => this.#socket.end(resolve));
  }

  #receive(text: string): void {
    const request = parseRequest(text);
    if (!request) return;
    const { id, method, params } = request;
    const answered = this.#answerRequest(id, method, params);
    this.#open.add(answered);
    void answered.then(() => this.#open.delete(answered));
  }

  async #answerRequest(id: number, method: unknown, params: unknown): Promise<void> {
    try {
      if (typeof method !== 'string') throw new AppError('invalid_input', 'The request names no method.');
      const result = await this.#answer(method, params);
      this.#respond({ type: 'response', id, ok: true, result: result ?? null }, method);
    } catch (error) {
      this.#fail(id, error);
    }
  }

  /** What is too large to send, be it an answer or a refusal, is replaced by saying so. */
  #respond(response: WireResponse, method?: string): void {
    const { line, bytes } = encodeFrame(response);
    if (bytes > MAX_SOCKET_FRAME_BYTES) {
      const error = new DaemonFrameTooLargeError('response', bytes, MAX_SOCKET_FRAME_BYTES, method);
      this.#fail(response.id, error);
    } else this.#write(line);
  }

  #fail(id: number, error: unknown): void {
    this.#respond({ type: 'response', id, ...toPlainAppError(error).toEnvelope() });
  }

  #write(line: string): void {
    if (this.#socket.destroyed) return;
    if (this.#socket.writableLength > MAX_UNREAD_BYTES) this.#socket.destroy();
    else this.#socket.write(line);
  }
}

/** Null for a line that nothing can be answered to. */
function parseRequest(text: string): { id: number; method: unknown; params: unknown } | null {
  try {
    const { type, id, method, params } = JSON.parse(text) ?? {};
    return type === 'request' && Number.isSafeInteger(id) ? { id, method, params } : null;
  } catch {
    return null;
  }
}
