import { parseCsv } from '#shared/csv.ts';
import { distinctTerms } from '#shared/distinct-terms.ts';

/** What tables call their column of searches. */
const HEADING =
  /^(?:(?:top |search |target |primary |main )?(?:keyword|query|queries)|search term)s?(?: phrase| \(.*\))?:?$/i;
const FIGURE = /(?:[a-z]{0,2}\$)?[\d.,/%"<>+∞–-]+[km]?(?: ?[–-] ?[\d.,]+[km]?)?/;
const ADS_WORD = /AUD|NZD|USD|GBP|EUR|(?:exact|phrase|broad)(?: match)?(?: \(.*\))?|enabled|paused/;
/** What is no search, but tells of one in the same row. */
const DETAIL = new RegExp(`^(?:${FIGURE.source}|${ADS_WORD.source}|total(?::.*)?|https?:.*)$`, 'i');

/** Searches as they are typed, or pasted from anywhere: of a table, those in the column that its headings name. */
export function splitPastedQueries(text: string): string[] {
  const lines = text.split(/[\n\r]+/);
  const top = lines.findIndex((line) => /[\t,;]/.test(line) && line.split(/[\t,;]/).some(isHeading));
  const table = parseCsv(top < 0 ? '' : lines.splice(top).join('\n'));
  const [headings = []] = table;
  const column = headings.findIndex(isHeading);
  const suburb = headings.findIndex((cell) => /^(?:suburb|town)$/i.test(cell.trim()));
  // Plans of pages have all that are for one page in a cell.
  const parting = /keywords/i.test(headings[column] ?? '') ? /[,;\n]/ : /\n/;
  const searchesInRow = (row: string[]) =>
    (row[column] ?? row[0]!).split(parting).map((search) => withWords(search, row[suburb] ?? ''));
  // Google's reports have their name and their days above the headings.
  if (top > 0 && /\d{4} [-–] |^all time/i.test(lines.at(-1)!)) lines.splice(-2);
  return distinctTerms(
    [...lines.flatMap(searchesInLine), ...table.slice(1).flatMap(searchesInRow)]
      .map(withoutMarks)
      .filter((search) => !HEADING.test(search) && !DETAIL.test(search)),
  );
}

/** Cells of words make up one search, such as a service and its suburb. A line that heads figures has none. */
function searchesInLine(line: string): string[] {
  if (/\t[^\t]*\b(?:volume|searches|clicks)\b/i.test(line)) return [];
  const cells = line.split('\t').map((cell) => (DETAIL.test(cell.trim()) ? '\n' : cell));
  const [words] = cells.join('\t').trim().split('\n', 1) as [string];
  return words.split('\t').reduce(withWords).split(/[,;]/);
}

/** Many plans have "plumber balmain" beside the suburb "Balmain". */
function withWords(search: string, words: string): string {
  const hasThem = ` ${search} `.toLowerCase().includes(` ${words} `.toLowerCase());
  return hasThem ? search : `${search} ${words}`;
}

function isHeading(cell: string): boolean {
  return HEADING.test(withoutMarks(cell));
}

/** Without the bullet or number of a list, and without the marks that tell Google Ads how to match a search. */
function withoutMarks(search: string): string {
  return search
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/^(?:[•▪·§*–-]|\d+[.)]) /, '')
    .replace(/^["“[]+([^"“”[\]]+)["”\]]+$/, '$1');
}
