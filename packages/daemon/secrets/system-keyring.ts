import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { KEYRING_APPLICATION } from '#shared/brand.ts';
import { keyringRefusal } from './keyring-refusal.ts';
import type { KeyringReply, KeyringRequest, KeyringSetup } from './keyring-worker.ts';
import type { SecretStore } from './secret-store.ts';

/** Shorter than callers wait for a status, so that a keyring that hangs is told of and not taken for a dead service. */
const ANSWER_WITHIN_MS = 8_000;

/**
 * The operating system's keyring, asked in a thread of its own: it may take seconds to start, and may wait for a
 * person. Each workspace has its own entries, so that two under one login don't share keys or a backup passphrase.
 */
export class SystemKeyring implements SecretStore {
  readonly #setup: KeyringSetup;
  #worker: Worker | null = null;
  #turn: Promise<unknown> = Promise.resolve();

  constructor(workspaceId: string) {
    this.#setup = { account: `${KEYRING_APPLICATION} ${workspaceId}` };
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
    const exchange = this.#turn.then(() => this.#exchange(request));
    this.#turn = exchange.catch(() => {});
    const reply = await inTime(exchange);
    if ('problem' in reply) throw keyringRefusal(reply.problem);
    return reply.answer;
  }

  async #exchange(request: KeyringRequest): Promise<KeyringReply> {
    this.#worker ??= this.#start();
    this.#worker.ref();
    this.#worker.postMessage(request);
    try {
      const [reply] = await once(this.#worker, 'message');
      // An idle thread must not keep the process alive.
      this.#worker.unref();
      return reply;
    } catch {
      // The thread ended, as it does where the keyring's module can't be loaded.
      this.#worker = null;
      return { problem: 'no_service' };
    }
  }

  #start(): Worker {
    // The same file runs from the sources and from a bundle.
    const extension = import.meta.url.endsWith('.ts') ? 'ts' : 'js';
    return new Worker(new URL(`./keyring-worker.${extension}`, import.meta.url), { workerData: this.#setup });
  }
}

async function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const { promise, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(keyringRefusal('no_answer')), ANSWER_WITHIN_MS);
  try {
    return await Promise.race([answer, promise]);
  } finally {
    clearTimeout(timer);
  }
}
