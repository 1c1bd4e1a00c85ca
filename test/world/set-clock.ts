import type { Clock } from '#daemon/clock.ts';

interface Timer {
  at: number;
  fn: () => void;
}

/** When tests begin: Tuesday, 8 December 2026, 9 am in Sydney. */
export const START = '2026-12-07T22:00:00Z';

const SystemDate = Date;

/** A clock that stands still until somebody moves it. Every `new Date()` of the process goes by it. */
export class SetClock implements Clock {
  readonly #timers = new Set<Timer>();
  #now: number;

  constructor(start: string | Date) {
    this.#now = new SystemDate(start).getTime();
    globalThis.Date = dateFrom(() => this.#now);
  }

  now(): Date {
    return new Date();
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
    this.#now = new SystemDate(time).getTime();
    for (const timer of this.#timers) timer.at += this.#now - before;
  }

  #next(end: number): Timer | undefined {
    return [...this.#timers].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
  }
}

/** The system's own dates, but for the present. */
function dateFrom(now: () => number): DateConstructor {
  return class extends SystemDate {
    constructor(...given: []) {
      super(...(given.length > 0 ? given : ([now()] as unknown as [])));
    }

    static override now = now;

    static override [Symbol.hasInstance](value: unknown): boolean {
      return value instanceof SystemDate;
    }
  } as DateConstructor;
}
