import { distinctTerms } from '#shared/distinct-terms.ts';

/** Terms in a box, one a line or between commas. */
export function parseTermList(text: string): string[] {
  return distinctTerms(text.split(/[\n,]/));
}
