/*
 * Compares the hash of a file read in pieces with one taken of the same bytes in memory.
 */
import { createHash, randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { sha256File } from './sha256-file.ts';

// Nothing, one full buffer, and two full buffers with 402,848 bytes over.
test.each([0, 1_048_576, 2_500_000])('a file of %i bytes has the hash of its bytes', (size) => {
  const file = join(temporaryFolder(), 'file');
  const bytes = randomBytes(size);
  writeFileSync(file, bytes);
  expect(sha256File(file)).toBe(createHash('sha256').update(bytes).digest('hex'));
});
