import { once } from 'node:events';
import { extname } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { ClaimsRequest, ClaimsTasks } from './claims-worker.ts';

/**
 * Reads what agents hand in. A text can be made so that it takes minutes, and neither the service nor its store work, on
 * which the window waits, may stand still for so long. The thread starts with its first task, and does one after the other.
 */
export class ClaimsThread implements Disposable {
  #worker: Worker | null = null;

  async run<Task extends keyof ClaimsTasks>(
    task: Task,
    ...input: Parameters<ClaimsTasks[Task]>
  ): Promise<ReturnType<ClaimsTasks[Task]>> {
    this.#worker ??= startWorker();
    this.#worker.postMessage({ task, input } satisfies ClaimsRequest);
    const [output] = await once(this.#worker, 'message');
    return output;
  }

  [Symbol.dispose](): void {
    void this.#worker?.terminate();
  }
}

function startWorker(): Worker {
  // The same file runs from the sources and from a bundle.
  const worker = new Worker(new URL(`./claims-worker${extname(import.meta.url)}`, import.meta.url), {
    // Three million lines in another order take 1 GB. What earlier files took is only cleared once there is need.
    resourceLimits: { maxOldGenerationSizeMb: 1500 },
  });
  // A service that stops doesn't wait for it.
  worker.unref();
  return worker;
}
