import type { PageLine } from './page-lines.ts';

/** Lines as one text, which says things. */
export interface Page {
  lines: readonly PageLine[];
  text: string;
}

export function pageOf(lines: readonly PageLine[]): Page {
  return { lines, text: lines.map(({ text }) => text).join('\n') };
}

/** What somebody wrote into a field. */
export function plainPage(text: string): Page {
  return pageOf(text.split('\n').map((text) => ({ text, gap: 1, level: 0, heads: ['', ''] })));
}
