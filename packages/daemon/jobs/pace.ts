import { MINUTE_MS } from '#shared/durations.ts';
import type { Clock } from '../clock.ts';
import { pause } from './pause.ts';

/** Lets only so many things begin within a minute; the others wait. */
export class Pace {
  readonly #mostAMinute: number;
  /** When the last ones began, oldest first. */
  #begun: number[] = [];

  constructor(mostAMinute: number) {
    this.#mostAMinute = mostAMinute;
  }

  /** Answers once the next one may begin. */
  async next(clock: Clock, signal: AbortSignal): Promise<void> {
    for (;;) {
      signal.throwIfAborted();
      const now = Date.now();
      // One in the future is that of a clock that has been set right since.
      this.#begun = this.#begun.filter((at) => at > now - MINUTE_MS && at <= now);
      if (this.#begun.length < this.#mostAMinute) break;
      await pause(clock, this.#begun[0]! + MINUTE_MS - now, signal);
    }
    this.#begun.push(Date.now());
  }
}
