import type { ChildProcess } from 'node:child_process';
import { startWorker } from '#engine/install/start-worker.ts';
import { keyringRefusal } from './keyring-refusal.ts';
import type { KeyringReply, KeyringRequest } from './keyring-worker.ts';
import type { SecretStore } from './secret-store.ts';

/** Shorter than callers wait for a status, so that a keyring that hangs is told of and not taken for a dead service. */
const ANSWER_WITHIN_MS = 8_000;
/** A process takes 12 MB, which one that has found no keyring is not worth. */
const LONGEST_REST_MS = 15_000;

/**
 * The operating system's keyring, asked in a process of its own: it may wait for a person, or for ever, and nothing
 * interrupts its library. The process is kept, since some keyrings ask their owner anew for each. Each workspace has
 * its own entries, so that two under one login don't share keys or a backup passphrase.
 */
export class SystemKeyring implements SecretStore {
  readonly #workspaceId: string;
  readonly #answerWithinMs: number;
  #process: ChildProcess | null = null;
  #restTimer: NodeJS.Timeout | undefined;
  #turn: Promise<unknown> = Promise.resolve();
  #answer: (reply: KeyringReply) => void = () => {};

  constructor(workspaceId: string, answerWithinMs = ANSWER_WITHIN_MS) {
    this.#workspaceId = workspaceId;
    this.#answerWithinMs = answerWithinMs;
  }

  async read(name: string): Promise<string | null> {
    return (await this.#ask({ action: 'read', name })) as string | null;
  }

  async save(name: string, secret: string): Promise<void> {
    await this.#ask({ action: 'save', name, secret });
  }

  async remove(name: string): Promise<boolean> {
    return (await this.#ask({ action: 'remove', name })) as boolean;
  }

  /** One request after another, so that what is asked for after a save sees it. */
  async #ask(request: KeyringRequest): Promise<string | boolean | null> {
    const late = Promise.withResolvers<KeyringReply>();
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      late.resolve({ problem: 'no_answer' });
    }, this.#answerWithinMs);
    // What was answered as failed is not sent any more.
    const exchange = this.#turn.then(() => (isLate ? late.promise : this.#exchange(request)));
    // The next one has its turn even where no process could be started.
    this.#turn = exchange.catch(() => {});
    const reply = await Promise.race([exchange, late.promise]);
    clearTimeout(timer);
    if ('problem' in reply) throw keyringRefusal(reply.problem);
    return reply.answer;
  }

  #exchange(request: KeyringRequest): Promise<KeyringReply> {
    const { promise, resolve } = Promise.withResolvers<KeyringReply>();
    this.#answer = resolve;
    clearTimeout(this.#restTimer);
    this.#process ??= this.#start();
    // Why it could not be told is heard from the process itself.
    this.#process.send(request, () => {});
    return promise;
  }

  #start(): ChildProcess {
    const started = startWorker(import.meta.url, 'keyring-worker', [this.#workspaceId]);
    const ended = () => {
      if (this.#process !== started) return;
      this.#process = null;
      this.#answer({ problem: 'no_service' });
    };
    let hasReached = false;
    started.on('message', (reply: KeyringReply) => {
      hasReached ||= 'answer' in reply;
      if (!hasReached) this.#restTimer = setTimeout(() => started.disconnect(), LONGEST_REST_MS).unref();
      this.#answer(reply);
    });
    started.on('disconnect', ended);
    started.on('error', ended);
    // It ends with the service, and never keeps it alive.
    started.unref();
    started.channel?.unref();
    return started;
  }
}
