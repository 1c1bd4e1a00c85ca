/** Callbacks that hear of something, in the order they were added. What goes wrong in one is its own affair. */
export class Listeners<Arguments extends unknown[]> {
  readonly #listeners = new Set<(...args: Arguments) => void>();

  /** Calling the answer removes the listener. */
  add(listener: (...args: Arguments) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  tell(...args: Arguments): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(...args);
      } catch {
        // Whoever tells must go on, and has nothing to do with what the listener does.
      }
    }
  }
}
