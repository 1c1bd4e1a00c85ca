import { randomUUID } from 'node:crypto';
import type { Session } from '#engine/browser/connection.ts';
import type { EventPayload } from '#engine/browser/protocol.ts';

/** All that a bridge script gets: messages to the main process and their answers, and messages from it. */
export interface BridgePort {
  /** Resolves with the answer; fails when the message can't be copied or the main process threw. */
  call(channel: string, message: unknown): Promise<unknown>;
  /** Answers an operation that removes exactly this listener. */
  on(channel: string, listener: (message: unknown) => void): () => void;
}

/** Where a call came from, as the browser tells it; the page has no say in it. */
export interface Sender {
  windowId: number;
  frame: { id: string; url: string; isMainFrame: boolean };
}

export interface BridgeOptions {
  /** The name of the one object that the page is given. */
  global: string;
  /**
   * Makes that object. It runs in the window before the page does, so it may use nothing from outside itself.
   */
  script: (port: BridgePort) => object;
  onCall: (channel: string, message: unknown, sender: Sender) => unknown;
}

interface Call {
  id: number;
  channel: string;
  message: unknown;
}

/** The main process's end of the bridge into one window. */
export class Bridge {
  readonly #page: Session;
  readonly #options: BridgeOptions;
  readonly #senderOf: (frameId: string) => Sender;
  readonly #frames = new Map<number, string>();
  /** The page's end, for each of its documents that has one. */
  readonly #receivers = new Map<number, Promise<string>>();

  constructor(page: Session, options: BridgeOptions, senderOf: (frameId: string) => Sender) {
    this.#page = page;
    this.#options = options;
    this.#senderOf = senderOf;
  }

  install(): Promise<unknown> {
    const binding = `bridge${randomUUID().replaceAll('-', '')}`;
    this.#page.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId?: string; isDefault?: boolean };
      if (frameId && isDefault) this.#frames.set(context.id, frameId);
    });
    this.#page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#frames.delete(executionContextId);
      this.#receivers.delete(executionContextId);
    });
    this.#page.on('Runtime.executionContextsCleared', () => {
      this.#frames.clear();
      this.#receivers.clear();
    });
    this.#page.on('Runtime.bindingCalled', (event) => {
      if (event.name === binding) this.#receive(event, binding);
    });
    const source = `(${connectPage})(${JSON.stringify(binding)}, ${JSON.stringify(this.#options.global)}, ${this.#options.script})`;
    return Promise.all([
      this.#page.send('Runtime.addBinding', { name: binding }),
      this.#page.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]);
  }

  send(channel: string, message: unknown): void {
    for (const receiver of this.#receivers.values()) this.#deliver(receiver, { channel, message });
  }

  async #receive(event: EventPayload<'Runtime.bindingCalled'>, binding: string): Promise<void> {
    const { executionContextId: contextId, payload } = event;
    if (payload === '') {
      const receiver = this.#takeReceiver(contextId, binding);
      // A document may be gone before it is asked; whoever needs its end hears of that from the promise.
      receiver.catch(() => {});
      this.#receivers.set(contextId, receiver);
      return;
    }
    const receiver = this.#receivers.get(contextId);
    const frameId = this.#frames.get(contextId);
    if (!receiver || !frameId) return;
    const { id, channel, message }: Call = JSON.parse(payload);
    try {
      const answer = await this.#options.onCall(channel, message, this.#senderOf(frameId));
      this.#deliver(receiver, { id, answer });
    } catch (error) {
      this.#deliver(receiver, { id, failure: error instanceof Error ? error.message : String(error) });
    }
  }

  /** Fetches the function that takes our messages, and leaves no trace of it where the page could find it. */
  async #takeReceiver(contextId: number, binding: string): Promise<string> {
    const { result } = await this.#page.send('Runtime.evaluate', {
      contextId,
      expression: `(() => { const receive = ${binding}; delete globalThis.${binding}; return receive; })()`,
    });
    return result.objectId!;
  }

  async #deliver(receiver: Promise<string>, message: object): Promise<void> {
    try {
      await this.#page.send('Runtime.callFunctionOn', {
        objectId: await receiver,
        functionDeclaration: 'function (text) { this(text); }',
        arguments: [{ value: JSON.stringify(message) }],
      });
    } catch {
      // The document went away, and its calls with it.
    }
  }
}

declare const self: unknown;
declare const top: unknown;
declare const reportError: (error: unknown) => void;

/** Runs in the page: the other end of the bridge. */
function connectPage(binding: string, global: string, script: BridgeOptions['script']): void {
  const scope = globalThis as unknown as Record<string, unknown>;
  const post = scope[binding] as (text: string) => void;
  delete scope[binding];
  if (self !== top) return;

  const waiting = new Map<number, { resolve: (answer: unknown) => void; reject: (error: Error) => void }>();
  const listeners = new Set<{ channel: string; listener: (message: unknown) => void }>();
  let lastId = 0;

  function receive(text: string): void {
    const { id, answer, failure, channel, message } = JSON.parse(text);
    if (id !== undefined) {
      const call = waiting.get(id);
      waiting.delete(id);
      if (failure === undefined) call?.resolve(answer);
      else call?.reject(new Error(failure));
      return;
    }
    for (const subscription of [...listeners]) {
      if (subscription.channel !== channel) continue;
      try {
        subscription.listener(message);
      } catch (error) {
        reportError(error);
      }
    }
  }

  /** Text would quietly carry such a number as null. */
  function refuseUnwritable(_key: string, value: unknown): unknown {
    if (typeof value === 'number' && !Number.isFinite(value)) throw new TypeError(`${value} can't be sent.`);
    return value;
  }

  const port: BridgePort = {
    call: (channel, message) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const text = JSON.stringify({ id, channel, message }, refuseUnwritable);
        waiting.set(id, { resolve, reject });
        post(text);
      }),
    on(channel, listener) {
      const subscription = { channel, listener };
      listeners.add(subscription);
      return () => void listeners.delete(subscription);
    },
  };

  Object.defineProperty(scope, binding, { value: receive, configurable: true });
  post('');
  Object.defineProperty(scope, global, { value: Object.freeze(script(port)) });
}
