/** The rows of a CSV text, without empty ones. Fields are separated by what its first line has most of. */
export function parseCsv(text: string): string[][] {
  const source = text.replace(/^\uFEFF/, '').replaceAll(/\r\n?/g, '\n');
  const delimiter = usualDelimiter(source);
  const blanks = `[^\\S\\n${delimiter}]*`;
  const openingMark = new RegExp(`${blanks}"`, 'y');
  const fieldEnd = new RegExp(`[\\n${delimiter}]|$`, 'g');
  const onlyBlanksLeft = new RegExp(`${blanks}(?:${fieldEnd.source})`, 'y');
  const rows: string[][] = [];
  let row: string[] = [];
  for (let at = 0; at <= source.length; at += 1) {
    openingMark.lastIndex = at;
    const isQuoted = openingMark.test(source);
    const start = isQuoted ? openingMark.lastIndex : at;
    const close = isQuoted ? closingMark(source, start, delimiter, onlyBlanksLeft) : null;
    const quoted = close === null ? '' : source.slice(start, close).replaceAll('""', '"');
    const rest = close === null ? start : close + 1;
    fieldEnd.lastIndex = rest;
    at = fieldEnd.exec(source)!.index;
    // A mark inside an unquoted field, such as an inch, belongs to it.
    row.push((quoted + source.slice(rest, at)).trim());
    if (source[at] === delimiter) continue;
    if (row.some((value) => value !== '')) rows.push(row);
    row = [];
  }
  return rows;
}

/**
 * Where the mark stands that closes the text from `start` on. There is none where the next one at the edge of a field opens
 * another: somebody forgot it, and all up to there would become one field.
 */
function closingMark(
  source: string,
  start: number,
  delimiter: string,
  onlyBlanksLeft: RegExp,
): number | null {
  const marks = /"+/g;
  marks.lastIndex = start;
  let isInLine = true;
  for (let found = marks.exec(source); found; found = marks.exec(source)) {
    const isDoubled = found[0].length % 2 === 0;
    if (isDoubled) continue;
    onlyBlanksLeft.lastIndex = marks.lastIndex;
    if (onlyBlanksLeft.test(source)) return marks.lastIndex - 1;
    if (['\n', delimiter].includes(source[found.index - 1]!)) return null;
    isInLine &&= !source.slice(start, found.index).includes('\n');
    // Not all of the text is quoted: "Smith" & Sons.
    if (isInLine) return marks.lastIndex - 1;
  }
  return null;
}

/**
 * A line of a CSV file. A text that a spreadsheet would run as a formula begins with an apostrophe there, by which it
 * shows it as the text it is.
 */
export function csvLine(values: readonly unknown[]): string {
  return `${values.map(csvField).join(',')}\r\n`;
}

function csvField(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value !== 'string') return String(value);
  const isFormula = /^[\s]*[=+\-@]/.test(value) && !/^-?\d+(?:\.\d+)?$/.test(value);
  const text = isFormula ? `'${value}` : value;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

function usualDelimiter(source: string): string {
  const line = source.trimStart().split('\n', 1)[0]!;
  const counted = [',', ';', '\t'].map((delimiter) => ({ delimiter, count: line.split(delimiter).length }));
  return counted.reduce((most, next) => (next.count > most.count ? next : most)).delimiter;
}
