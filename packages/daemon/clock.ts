/** Does things later. The time itself comes from `new Date()`, here and everywhere. Tests set both. */
export interface Clock {
  /** Runs the function once after a while. Calling the answer takes it back. */
  after(milliseconds: number, fn: () => void): () => void;
}

export const systemClock: Clock = {
  after(milliseconds, fn) {
    const timer = setTimeout(fn, milliseconds);
    return () => clearTimeout(timer);
  },
};
