import type { Clock } from '#daemon/clock.ts';
import { setTime } from './set-time.ts';

interface Timer {
  at: number;
  fn: () => void;
}

/** When tests begin: Tuesday, 8 December 2026, 9 am in Sydney. */
export const START = '2026-12-07T22:00:00Z';

/** A clock that stands still until somebody moves it. Every `new Date()` of the process goes by it. */
export class SetClock implements Clock {
  readonly #timers = new Set<Timer>();
  readonly #time: Float64Array;

  constructor(start: string | Date) {
    this.#time = setTime(start);
  }

  after(milliseconds: number, fn: () => void): () => void {
    const timer = { at: this.#now + milliseconds, fn };
    this.#timers.add(timer);
    return () => this.#timers.delete(timer);
  }

  /** Moves on, running what comes due on the way. */
  async advance(milliseconds: number): Promise<void> {
    const end = this.#now + milliseconds;
    for (let next = this.#next(end); next; next = this.#next(end)) {
      this.#timers.delete(next);
      this.#now = Math.max(next.at, this.#now);
      next.fn();
      await new Promise(setImmediate);
    }
    this.#now = end;
  }

  /** The machine sleeps: timers wait, and run late once it wakes. */
  async sleep(milliseconds: number): Promise<void> {
    this.#now += milliseconds;
    await this.advance(0);
  }

  /** Shows another time, earlier or later. Timers know nothing of it, so that nothing comes due by it. */
  set(time: string | Date): void {
    const before = this.#now;
    this.#now = new Date(time).getTime();
    for (const timer of this.#timers) timer.at += this.#now - before;
  }

  get #now(): number {
    return this.#time[0]!;
  }

  set #now(milliseconds: number) {
    this.#time[0] = milliseconds;
  }

  #next(end: number): Timer | undefined {
    return [...this.#timers].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
  }
}
