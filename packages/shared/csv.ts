/** The rows of a CSV text, without empty ones. Fields are separated by what its first line has most of. */
export function parseCsv(text: string): string[][] {
  const source = text.replace(/^\uFEFF/, '').replaceAll(/\r\n?/g, '\n');
  const delimiter = usualDelimiter(source);
  const rows: string[][] = [];
  let row: string[] = [];
  let field = '';
  let isBlank = true;
  let isQuoted = false;
  const add = (char: string) => {
    field += char;
    isBlank &&= char.trim() === '';
  };
  const endField = () => {
    row.push(field.trim());
    field = '';
    isBlank = true;
  };
  const endRow = () => {
    endField();
    if (row.some((value) => value !== '')) rows.push(row);
    row = [];
  };
  for (let at = 0; at < source.length; at += 1) {
    const char = source[at]!;
    if (char === '"') {
      const isDoubled = isQuoted && source[at + 1] === '"';
      if (isDoubled) at += 1;
      // A mark inside an unquoted field, such as an inch, belongs to it.
      if (isDoubled || (!isQuoted && !isBlank)) add(char);
      else isQuoted = !isQuoted;
    } else if (isQuoted) add(char);
    else if (char === delimiter) endField();
    else if (char === '\n') endRow();
    else add(char);
  }
  endRow();
  return rows;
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
