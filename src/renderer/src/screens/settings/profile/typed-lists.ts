import { distinctTerms } from '#shared/distinct-terms.ts';

/** Terms in a box, one a line or between commas. */
export function parseTermList(text: string): string[] {
  return distinctTerms(text.split(/[\n,]/));
}

/** How Google heads the column of the searches. */
const HEADING = /^(?:search keyword|search term|keyword|top queries)$/i;
/** A cell with a figure, or with how Google Ads matches a search. */
const DETAIL = /\t(?:[^a-z\t]*\d[^a-z\t]*|(?:Broad|Phrase|Exact) match)(?:\t|$)/;

/**
 * Searches as they are pasted from anywhere: one a line, or between commas or semicolons. Marks around one tell
 * Google Ads how to match it.
 */
export function splitPastedQueries(text: string): string[] {
  const lines = text.split(/[\n\r]/);
  // Cells of words can make up one search. Where others have details, all tell of the search in the first.
  const hasDetails = lines.some((line) => DETAIL.test(line));
  const searches = hasDetails ? lines.map(firstWords).filter((cell) => !HEADING.test(cell)) : lines;
  return distinctTerms(
    searches
      .flatMap((line) => line.split(/[,;]/))
      .map((piece) => piece.trim().replace(/\s+/g, ' '))
      .map((piece) => piece.replace(/^["“[]+([^"“”[\]]+)["”\]]+$/, '$1')),
  );
}

function firstWords(line: string): string {
  return line.split('\t').find((cell) => /\p{L}/u.test(cell)) ?? line;
}
