import { expect, test } from 'vitest';
import { csvLine, parseCsv } from './csv.ts';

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
  ['a,b\n"never closed,2', [['a', 'b'], ['never closed,2']]],
  ['', []],
])('%j', (text, rows) => {
  expect(parseCsv(text)).toEqual(rows);
});

test('a line holds each value whole, and no text that a spreadsheet would run', () => {
  const line = csvLine(['a "b", c\nd', null, -1.5, '-1.5', '=1+1', ' +61 8', '@SUM(A1)', 'a=b']);
  expect(line).toBe(`"a ""b"", c\nd",,-1.5,-1.5,'=1+1,' +61 8,'@SUM(A1),a=b\r\n`);
});
