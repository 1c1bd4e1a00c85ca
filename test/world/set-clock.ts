import { vi } from 'vitest';
import type { Clock } from '#daemon/clock.ts';

interface Timer {
  at: number;
  fn: () => void;
}

/** A clock that stands still until the test moves it. Every `new Date()` of the process goes by it. */
export class SetClock implements Clock {
  readonly #timers = new Set<Timer>();

  constructor(start: string) {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(start) });
  }

  now(): Date {
    return new Date();
  }

  after(milliseconds: number, fn: () => void): () => void {
    const timer = { at: Date.now() + milliseconds, fn };
    this.#timers.add(timer);
    return () => this.#timers.delete(timer);
  }

  /** Moves on, running what comes due on the way. */
  async advance(milliseconds: number): Promise<void> {
    const end = Date.now() + milliseconds;
    for (let next = this.#next(end); next; next = this.#next(end)) {
      this.#timers.delete(next);
      vi.setSystemTime(Math.max(next.at, Date.now()));
      next.fn();
      await new Promise(setImmediate);
    }
    vi.setSystemTime(end);
  }

  /** The machine sleeps: timers wait, and run late once it wakes. */
  async sleep(milliseconds: number): Promise<void> {
    vi.setSystemTime(Date.now() + milliseconds);
    await this.advance(0);
  }

  #next(end: number): Timer | undefined {
    return [...this.#timers].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
  }
}
