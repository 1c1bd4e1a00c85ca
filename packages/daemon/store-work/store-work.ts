import { AsyncLocalStorage } from 'node:async_hooks';
import { Worker } from 'node:worker_threads';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { EventHub } from '../events/event-hub.ts';
import type { readingTasks, writingTasks } from '../store-tasks.ts';
import type { TaskName, WorkerMessage, WorkerRequest, WorkerSetup } from './store-worker.ts';

type Reading = typeof readingTasks;
type Writing = typeof writingTasks;

/** These can take seconds where there is much to read. The others never wait for them. */
const LONG_READINGS: ReadonlySet<keyof Reading> = new Set([
  'siteTimeline',
  'siteOpportunities',
  'investigation',
  'clientReport',
  'siteReleases',
  'writeSiteTables',
  'countSiteSearches',
  'readJobHistory',
]);
const READERS = 2;
/** A thread takes 20 MB, and a twentieth of a second to start again. */
const LONGEST_REST_MS = 20_000;

/**
 * Runs long reads and writes in threads with store handles of their own, so that the service goes on answering.
 * One thread does all writes to the warehouse: waiting for another's lock would block whoever waits.
 */
export class StoreWork {
  readonly #threads: { writer: StoreThread; readers: StoreThread[]; quick: StoreThread };

  constructor(stores: WorkspaceManager, events: EventHub) {
    const setup = { dataDir: stores.layout.root, workspaceDb: stores.activeWorkspaceDbPath };
    const reader = () => new StoreThread({ ...setup, writes: false }, events);
    this.#threads = {
      writer: new StoreThread({ ...setup, writes: true }, events),
      readers: Array.from({ length: READERS }, reader),
      quick: reader(),
    };
  }

  read<Name extends keyof Reading>(
    task: Name,
    input: Parameters<Reading[Name]>[1],
  ): Promise<ReturnType<Reading[Name]>> {
    const { writer, readers, quick } = this.#threads;
    const isLong = LONG_READINGS.has(task);
    const threads = isLong ? [writer, ...readers] : [writer, ...readers, quick];
    const isIdle = (thread: StoreThread) => thread.waiting === 0;
    // Each further thread takes some 50 MB.
    const idle = threads.find((thread) => thread.isRunning && isIdle(thread)) ?? readers.find(isIdle);
    const shortestQueue = readers.reduce((best, thread) => (thread.waiting < best.waiting ? thread : best));
    const thread = idle ?? (isLong ? shortestQueue : quick);
    return thread.run(task, input) as Promise<ReturnType<Reading[Name]>>;
  }

  /** What is handed over isn't copied, and can't be used here any more. */
  write<Name extends keyof Writing>(
    task: Name,
    input: Parameters<Writing[Name]>[1],
    handedOver: ArrayBuffer[] = [],
  ): Promise<ReturnType<Writing[Name]>> {
    return this.#threads.writer.run(task, input, handedOver) as Promise<ReturnType<Writing[Name]>>;
  }

  async stop(): Promise<void> {
    const { writer, readers, quick } = this.#threads;
    await Promise.all([writer, ...readers, quick].map((thread) => thread.stop()));
  }
}

interface Task extends PromiseWithResolvers<unknown> {
  /** Runs something as part of the work that asked for the task. */
  within: (act: () => void) => void;
}

/** A thread that starts with its first task. */
class StoreThread {
  readonly #setup: WorkerSetup;
  readonly #events: EventHub;
  readonly #tasks = new Map<number, Task>();
  #worker: Worker | null = null;
  #restTimer: NodeJS.Timeout | undefined;
  #lastId = 0;

  constructor(setup: WorkerSetup, events: EventHub) {
    this.#setup = setup;
    this.#events = events;
  }

  get isRunning(): boolean {
    return this.#worker !== null;
  }

  get waiting(): number {
    return this.#tasks.size;
  }

  run(task: TaskName, input: unknown, handedOver: ArrayBuffer[] = []): Promise<unknown> {
    const id = ++this.#lastId;
    const answer = Promise.withResolvers<unknown>();
    this.#tasks.set(id, { ...answer, within: AsyncLocalStorage.snapshot() });
    this.#worker ??= this.#start();
    this.#worker.ref();
    this.#worker.postMessage({ id, task, input, handedOver } satisfies WorkerRequest, handedOver);
    return answer.promise;
  }

  async stop(): Promise<void> {
    // After a last answer the thread would no longer keep the process alive, and that ended with its databases open.
    this.#worker?.removeAllListeners('message');
    await this.#worker?.terminate();
  }

  #start(): Worker {
    // The same file runs from the sources and from a bundle.
    const extension = import.meta.url.endsWith('.ts') ? 'ts' : 'js';
    const worker = new Worker(new URL(`./store-worker.${extension}`, import.meta.url), {
      workerData: this.#setup,
      // Rows by the million pass through, and what was theirs would otherwise pile up.
      resourceLimits: {
        maxYoungGenerationSizeMb: 6,
        // The less a thread may take in all, the sooner V8 clears its memory. One that reads for a moment only loses by it.
        ...(this.#setup.writes && { maxOldGenerationSizeMb: 1024 }),
      },
    });
    worker.on('message', (message: WorkerMessage) => this.#hear(message));
    worker.on('error', (error) => this.#fail(error));
    worker.on('exit', () => {
      // One that was let go has nothing under way, and another may have taken its place.
      if (this.#worker !== worker) return;
      this.#fail(new AppError('internal', 'The work on the databases was cut short.'));
    });
    return worker;
  }

  #hear(message: WorkerMessage): void {
    if (message.type === 'changed') {
      // The thread does one task after the other. By itself, it would count all changes to the site it was started for.
      const [task] = this.#tasks.values();
      task?.within(() => this.#events.changed(message.changes));
      return;
    }
    const answer = this.#tasks.get(message.id);
    this.#tasks.delete(message.id);
    if (this.#tasks.size === 0) this.#rest();
    if (message.type === 'done') answer?.resolve(message.output);
    else answer?.reject(AppError.fromBody(message.error));
  }

  /** An idle thread must not keep the process alive, nor its memory for long. */
  #rest(): void {
    this.#worker?.unref();
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => {
      const worker = this.#worker;
      if (this.#tasks.size > 0) return;
      this.#worker = null;
      void worker?.terminate();
    }, LONGEST_REST_MS).unref();
  }

  #fail(error: unknown): void {
    this.#worker = null;
    for (const answer of this.#tasks.values()) answer.reject(error);
    this.#tasks.clear();
  }
}
