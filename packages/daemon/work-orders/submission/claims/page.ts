import type { PageLine } from './page-lines.ts';

/** Lines as one text, which says things. */
export class Page {
  readonly lines: readonly PageLine[];
  readonly text: string;
  /** Where each line begins in the text. */
  readonly #starts: readonly number[];

  constructor(lines: readonly PageLine[]) {
    this.lines = lines;
    this.text = lines.map(({ text }) => text).join('\n');
    let start = 0;
    this.#starts = lines.map(({ text }) => {
      const own = start;
      start += text.length + 1;
      return own;
    });
  }

  /** The line that holds a place of the text. */
  lineAt(place: number): number {
    let [low, high] = [0, this.#starts.length - 1];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.#starts[middle]! <= place) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}

/** What somebody wrote into a field. */
export function plainPage(text: string): Page {
  return new Page(text.split('\n').map((text) => ({ text, gap: 1, isLabel: false, row: 0, column: '' })));
}
