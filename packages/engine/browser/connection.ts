import type { Readable, Writable } from 'node:stream';
import type { BrowserEvent, Command, CommandInput, CommandResult, EventPayload } from './protocol.ts';

export type Answer = { result: unknown } | { error: { message: string } };

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** This end of the browser's two debugging pipes: JSON messages, each ended by a NUL byte. */
export class BrowserConnection {
  readonly root: Session = new Session(this, undefined);
  readonly #toBrowser: Writable;
  readonly #sessions = new Map<string, Session>();
  readonly #waiting = new Map<number, (answer: Answer) => void>();
  #lastId = 0;
  #closed = false;

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser;
    let partial: Buffer[] = [];
    fromBrowser.on('data', (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
        partial.push(chunk.subarray(start, end));
        this.#receive(JSON.parse(Buffer.concat(partial).toString()));
        partial = [];
        start = end + 1;
      }
      if (start < chunk.length) partial.push(chunk.subarray(start));
    });
    // A dying browser breaks either pipe first.
    toBrowser.on('error', () => this.#close());
    fromBrowser.on('error', () => this.#close());
    fromBrowser.on('close', () => this.#close());
  }

  session(id: string): Session {
    let session = this.#sessions.get(id);
    if (!session) {
      session = new Session(this, id);
      this.#sessions.set(id, session);
    }
    return session;
  }

  /** Calls back in the order in which the browser speaks, events included; a promise would settle later. */
  request(
    sessionId: string | undefined,
    method: string,
    params: unknown,
    answered: (answer: Answer) => void,
  ): void {
    if (this.#closed) {
      answered(GONE);
      return;
    }
    const id = ++this.#lastId;
    this.#waiting.set(id, answered);
    this.#toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      const session = sessionId === undefined ? this.root : this.#sessions.get(sessionId);
      session?.emit(method as BrowserEvent, params as never);
      return;
    }
    const answered = this.#waiting.get(id);
    this.#waiting.delete(id);
    answered?.(error ? { error } : { result });
  }

  #close(): void {
    this.#closed = true;
    const waiting = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const answered of waiting) answered(GONE);
  }
}

const GONE: Answer = { error: { message: 'The browser has ended.' } };

type Listener = (payload: never) => void;

/** One conversation on the connection: with the browser itself, or with one of its pages. */
export class Session {
  readonly id: string | undefined;
  readonly #connection: BrowserConnection;
  readonly #listeners = new Map<string, Listener[]>();
  readonly #everyListeners: ((event: string, payload: unknown) => void)[] = [];

  constructor(connection: BrowserConnection, id: string | undefined) {
    this.#connection = connection;
    this.id = id;
  }

  send<C extends Command>(command: C, input?: CommandInput<C>): Promise<CommandResult<C>> {
    return new Promise((resolve, reject) => {
      this.#connection.request(this.id, command, input, (answer) => {
        if ('error' in answer) reject(new Error(`${command}: ${answer.error.message}`));
        else resolve(answer.result as CommandResult<C>);
      });
    });
  }

  /** Sends what nobody waits for. It may come too late: the page or the browser may be gone. */
  tell<C extends Command>(command: C, input?: CommandInput<C>): void {
    this.#connection.request(this.id, command, input, () => {});
  }

  on<E extends BrowserEvent>(event: E, listener: (payload: EventPayload<E>) => void): void {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener as Listener]);
  }

  /** Hears every event there is, whatever its name. */
  onEvery(listener: (event: string, payload: unknown) => void): void {
    this.#everyListeners.push(listener);
  }

  emit<E extends BrowserEvent>(event: E, payload: EventPayload<E>): void {
    for (const listener of this.#everyListeners) listener(event, payload);
    for (const listener of this.#listeners.get(event) ?? []) listener(payload as never);
  }
}
