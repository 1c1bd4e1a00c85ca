/*
 * Covers reading CSV text into trimmed rows, even where quotation marks are missing or misplaced,
 * and writing a line that a spreadsheet shows as text.
 */
import { expect, test } from 'vitest';
import { csvLine, parseCsv } from './csv.ts';

// The first line decides the delimiter: "a;b" has no comma, so "1,5" stays one value.
test.each([
  [
    '\uFEFFa, b ,c\r\n\r\n1,,3\r\n',
    [
      ['a', 'b', 'c'],
      ['1', '', '3'],
    ],
  ],
  [
    'a,b\n"one, two","3"" pipe\nand tap"',
    [
      ['a', 'b'],
      ['one, two', '3" pipe\nand tap'],
    ],
  ],
  [
    'size,b\n3" pipe, "x" ',
    [
      ['size', 'b'],
      ['3" pipe', 'x'],
    ],
  ],
  [
    'a;b\n1,5;2',
    [
      ['a', 'b'],
      ['1,5', '2'],
    ],
  ],
  [
    'a\tb\r1\t2',
    [
      ['a', 'b'],
      ['1', '2'],
    ],
  ],
  [
    'a,b\r\n"Smith" & Sons, tap\r\n"new, "Rheem" heater",3" pipe\r\n"one\r\n2" valve",""',
    [
      ['a', 'b'],
      ['Smith & Sons', 'tap'],
      ['new, Rheem" heater"', '3" pipe'],
      ['one\n2" valve', ''],
    ],
  ],
  ['', []],
])('%j', (text, rows) => {
  expect(parseCsv(text)).toEqual(rows);
});

// In the first case, the scan from "tap" passes the inch mark in the next line, then meets a mark
// right after a comma. That one opens a field, so "tap" ends with its own line.
test.each([
  // In the first row, a middle one, twice, and in the last.
  ['1,"tap\n2,3" pipe\n3,"new ""mixer""\nand sink"\n', ['1|tap', '2|3" pipe', '3|new "mixer"\nand sink']],
  ['"1","tap"\n"2","mixer\n"","sink"\n"4","oven"', ['1|tap', '2|mixer', '|sink', '4|oven']],
  ['"1,"tap"\n"2", "mixer\n"3", "sink"', ['1|tap', '2|mixer', '3|sink']],
  ['1,tap\n2,"mixer\n', ['1|tap', '2|mixer']],
  ['1,tap\n"2,mixer', ['1|tap', '2|mixer']],
  ['1,"tap\nand sink, "new" ones"\n2,mixer', ['1|tap\nand sink, "new" ones', '2|mixer']],
])('a missing mark in %j neither joins fields nor parts them', (text, rows) => {
  const parsed = parseCsv(`a,b\n${text}`).slice(1);
  expect(parsed.map((row) => row.join('|'))).toEqual(rows);
});

// Searching the rest of the text anew for each mark would make the time grow with the square of
// the length.
test.each([
  ['nothing but marks', '"', 10_000_000],
  ['marks that open fields', '"a\n', 200_000],
  ['marks within fields after one that is missing', 'a 3" b\n', 200_000],
])('%s take no longer than other texts', (_, text, times) => {
  expect(parseCsv(`a\n"${text.repeat(times)}`).length).toBeGreaterThan(1);
});

// The text "-1.5" stays bare because it is a plain number, while " +61 8" gets an apostrophe
// despite its leading blank.
test('a line holds each value whole, and no text that a spreadsheet would run', () => {
  const line = csvLine(['a "b", c\nd', null, -1.5, '-1.5', '=1+1', ' +61 8', '@SUM(A1)', 'a=b']);
  expect(line).toBe(`"a ""b"", c\nd",,-1.5,-1.5,'=1+1,' +61 8,'@SUM(A1),a=b\r\n`);
});
