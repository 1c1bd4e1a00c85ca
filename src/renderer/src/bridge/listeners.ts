/** Those who want to hear of something. One that fails doesn't keep the others from hearing. */
export class Listeners<Args extends unknown[] = []> {
  readonly #listeners = new Set<(...args: Args) => void>();

  get size(): number {
    return this.#listeners.size;
  }

  /** Answers how to stop listening. */
  add(listener: (...args: Args) => void): () => void {
    // A function of its own, so that one listener can be added twice.
    const own = (...args: Args) => listener(...args);
    this.#listeners.add(own);
    return () => void this.#listeners.delete(own);
  }

  call(...args: Args): void {
    for (const listener of [...this.#listeners]) {
      if (!this.#listeners.has(listener)) continue;
      try {
        listener(...args);
      } catch (error) {
        reportError(error);
      }
    }
  }
}
