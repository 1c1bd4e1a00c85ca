import { distinctTerms } from '#shared/distinct-terms.ts';

/** Terms in a box, one a line or between commas. */
export function parseTermList(text: string): string[] {
  return distinctTerms(text.split(/[\n,]/));
}

/** Searches as they are pasted from anywhere: one a line, or between commas or semicolons. */
export function splitPastedQueries(text: string): string[] {
  return distinctTerms(text.split(/[\n\r,;]/).map((piece) => piece.replace(/\s+/g, ' ')));
}
