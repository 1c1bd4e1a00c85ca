/*
 * Writes real files into temporary folders and reads their ends back: short texts for the counting
 * of lines, a large one for reading in pieces, and a missing file and a folder for the failures.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { readLogTail } from './log-tail.ts';

// A closing line feed ends the last line and starts no new one. The count is truncated, then
// raised to at least 1: 2.7 gives two lines, -3 gives one.
test.each<[string, number | undefined, string[]]>([
  ['', undefined, []],
  ['\n', undefined, ['']],
  ['one\ntwo\nthree\n', undefined, ['one', 'two', 'three']],
  ['one\ntwo\nthree', undefined, ['one', 'two', 'three']],
  ['one\ntwo\r\nthree\n', 2.7, ['two\r', 'three']],
  ['one\ntwo\n', 0, ['two']],
  ['one\ntwo\n', -3, ['two']],
])('the tail of %j, %s lines', async (text, lines, tail) => {
  const file = join(temporaryFolder(), 'serve.log');
  writeFileSync(file, text);
  expect(await readLogTail(file, lines)).toEqual(tail);
});

test('long lines come whole, and characters that lie across two readings too', async () => {
  const file = join(temporaryFolder(), 'serve.log');
  // The sign takes three bytes, so 50 such lines fill over 750,000 bytes, many chunks of 64 KiB.
  const lines = Array.from({ length: 60 }, (_, number) => `${number}${'€'.repeat(5000 + number)}`);
  writeFileSync(file, lines.join('\n'));
  expect(await readLogTail(file)).toEqual(lines.slice(-50));
});

test('no file is no tail, and a file that cannot be read is an error', async () => {
  const folder = temporaryFolder();
  expect(await readLogTail(join(folder, 'none.log'))).toBeNull();
  await expect(readLogTail(folder)).rejects.toThrow('EISDIR');
});
