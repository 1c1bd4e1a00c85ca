/** What a piece of work needs to itself, or has to share: how many may be at it at once, by its name. */
export type Places = Readonly<Record<string, number>>;

interface Waiting {
  places: Places;
  begin: () => void;
}

/**
 * Has pieces of work wait until there is room at all the places they need, in the order in which they came. What
 * still waits for one place keeps nobody from another.
 */
export class Turns {
  readonly #taken = new Map<string, number>();
  #waiting: Waiting[] = [];

  async take<Result>(places: Places, work: () => Promise<Result>): Promise<Result> {
    await new Promise<void>((begin) => {
      this.#waiting.push({ places, begin });
      this.#goOn();
    });
    try {
      return await work();
    } finally {
      this.#count(places, -1);
      this.#goOn();
    }
  }

  /** Whether somebody is at a place right now. */
  isTaken(place: string): boolean {
    return this.#taken.has(place);
  }

  #goOn(): void {
    this.#waiting = this.#waiting.filter(({ places, begin }) => {
      const hasRoom = Object.entries(places).every(([place, most]) => (this.#taken.get(place) ?? 0) < most);
      if (hasRoom) {
        this.#count(places, 1);
        begin();
      }
      return !hasRoom;
    });
  }

  #count(places: Places, change: 1 | -1): void {
    for (const place of Object.keys(places)) {
      const taken = (this.#taken.get(place) ?? 0) + change;
      if (taken === 0) this.#taken.delete(place);
      else this.#taken.set(place, taken);
    }
  }
}
