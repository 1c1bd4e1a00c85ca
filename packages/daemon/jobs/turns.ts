/** Has pieces of work of the same name wait for each other, in the order in which they came. */
export class Turns {
  readonly #last = new Map<string, Promise<unknown>>();

  take<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const turn = (this.#last.get(name) ?? Promise.resolve()).then(work);
    const end: Promise<void> = turn.then(
      () => this.#forget(name, end),
      () => this.#forget(name, end),
    );
    this.#last.set(name, end);
    return turn;
  }

  #forget(name: string, end: Promise<unknown>): void {
    if (this.#last.get(name) === end) this.#last.delete(name);
  }
}
