import { HOUR_MS } from '#shared/durations.ts';
import type { Clock } from '../clock.ts';

/** A timer that is set for longer than it can hold would end at once. */
const LONGEST_MS = HOUR_MS;

/** Callers who wait for a job to end, each for as long as it likes. */
export class JobWaits {
  readonly #waiting = new Map<string, Set<() => void>>();

  async wait(jobId: string, milliseconds: number, clock: Clock): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const waiting = this.#waiting.getOrInsertComputed(jobId, () => new Set());
    waiting.add(resolve);
    const takeBack = clock.after(Math.min(milliseconds, LONGEST_MS), resolve);
    await promise;
    takeBack();
    waiting.delete(resolve);
    if (waiting.size === 0) this.#waiting.delete(jobId);
  }

  end(jobId: string): void {
    for (const resolve of this.#waiting.get(jobId) ?? []) resolve();
  }

  endAll(): void {
    for (const jobId of this.#waiting.keys()) this.end(jobId);
  }
}
