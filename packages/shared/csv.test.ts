import { expect, test } from 'vitest';
import { parseCsv } from './csv.ts';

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
