/** Chance that comes out the same each time for the same name. */
export class Random {
  #state: number;

  constructor(name: string) {
    // FNV-1a: names that differ in one letter begin far apart.
    let hash = 0x811c9dc5;
    for (const character of name) hash = Math.imul(hash ^ character.codePointAt(0)!, 0x01000193);
    this.#state = hash >>> 0;
  }

  /** From 0 up to 1 (mulberry32). */
  next(): number {
    this.#state = (this.#state + 0x6d2b79f5) >>> 0;
    let mixed = this.#state;
    mixed = Math.imul(mixed ^ (mixed >>> 15), mixed | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  between(least: number, most: number): number {
    return least + this.next() * (most - least);
  }

  whole(least: number, most: number): number {
    return Math.floor(this.between(least, most + 1));
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.next() * items.length)]!;
  }

  /** Around 0, mostly within 1 of it. */
  normal(): number {
    return Math.sqrt(-2 * Math.log(1 - this.next())) * Math.cos(2 * Math.PI * this.next());
  }

  /** How often something happens that on average happens so often. */
  count(mean: number): number {
    if (mean > 30) return Math.max(0, Math.round(mean + Math.sqrt(mean) * this.normal()));
    const end = Math.exp(-mean);
    let times = 0;
    for (let left = this.next(); left > end; left *= this.next()) times += 1;
    return times;
  }

  /** How many of several come out, each with the same chance. */
  share(of: number, chance: number): number {
    if (of > 60) return Math.min(of, this.count(of * chance));
    let out = 0;
    for (let each = 0; each < of; each += 1) if (this.next() < chance) out += 1;
    return out;
  }
}
