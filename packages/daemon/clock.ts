/** The time as the service knows it. Tests pass one that they set. */
export interface Clock {
  now(): Date;
  /** Runs the function once after a while. Calling the answer takes it back. */
  after(milliseconds: number, fn: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => new Date(),
  after(milliseconds, fn) {
    const timer = setTimeout(fn, milliseconds);
    return () => clearTimeout(timer);
  },
};
