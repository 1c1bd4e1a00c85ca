/** The same believable figures in every run: most queries get no click, and a few of them most impressions. */
export class MadeUpFigures {
  #seed = 1;

  /** Distinct numbers below the limit, the low ones more often, in no order. */
  distinct(count: number, limit: number): number[] {
    const numbers = new Set<number>();
    while (numbers.size < count) numbers.add(Math.floor(limit * this.#random() ** 2.5));
    return [...numbers];
  }

  metrics() {
    const impressions = 1 + Math.floor(60 * this.#random());
    const clicks = this.#random() < 0.15 ? Math.ceil((impressions * this.#random()) / 4) : 0;
    return { clicks, impressions, position: 1 + 60 * this.#random() };
  }

  #random(): number {
    this.#seed = (this.#seed * 48271) % 2147483647;
    return this.#seed / 2147483647;
  }
}

export function queryText(number: number): string {
  return `emergency plumber in suburb ${number} near me`;
}

export function pageUrl(number: number): string {
  return `https://www.example.com.au/services/plumbing/suburb-${number}/`;
}
