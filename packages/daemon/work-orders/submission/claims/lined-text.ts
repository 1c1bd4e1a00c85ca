import type { ShownLine } from './boxed-lines.ts';

/** Lines as one text, which says things. */
export class LinedText {
  readonly lines: readonly ShownLine[];
  readonly text: string;
  /** Where each line begins in the text. */
  readonly starts: readonly number[];

  constructor(lines: readonly ShownLine[]) {
    this.lines = lines;
    this.text = lines.map(({ text }) => text).join('\n');
    let start = 0;
    this.starts = lines.map(({ text }) => {
      const own = start;
      start += text.length + 1;
      return own;
    });
  }

  /** The line that holds a place of the text. */
  lineAt(place: number): number {
    let [low, high] = [0, this.starts.length - 1];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.starts[middle]! <= place) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}

/** A text without boxes. */
export function plainLines(text: string): LinedText {
  return new LinedText(text.split('\n').map((line) => ({ text: line, told: '', level: 0, name: null })));
}
