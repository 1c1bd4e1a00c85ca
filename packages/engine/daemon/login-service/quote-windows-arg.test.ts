/*
 * Pins the exact quoted form of plain paths, empty arguments, white space, quote marks, and
 * backslashes before a quote mark or at the end.
 */
import { expect, test } from 'vitest';
import { quoteWindowsArg } from './quote-windows-arg.ts';

test.each([
  ['C:\\drumel\\', 'C:\\drumel\\'],
  ['', '""'],
  ['C:\\Program Files\\node.exe', '"C:\\Program Files\\node.exe"'],
  ['D:\\my data\\', '"D:\\my data\\\\"'],
  ['say "hi"', '"say \\"hi\\""'],
  ['a\\\\"b\\c', '"a\\\\\\\\\\"b\\c"'],
  ['tab\there', '"tab\there"'],
])('%s becomes %s', (arg, quoted) => {
  expect(quoteWindowsArg(arg)).toBe(quoted);
});
