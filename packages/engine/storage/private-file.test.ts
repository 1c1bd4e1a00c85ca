import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { createPrivateFile } from './private-file.ts';

test('a new file is private, one that is there stays as it is', () => {
  const folder = temporaryFolder();
  const [fresh, known] = [join(folder, 'fresh'), join(folder, 'known')];
  writeFileSync(known, 'text', { mode: 0o640 });
  for (const file of [fresh, known]) createPrivateFile(file);
  const found = [fresh, known].map((file) => [statSync(file).mode & 0o777, readFileSync(file, 'utf8')]);
  expect(found).toEqual([
    [0o600, ''],
    [0o640, 'text'],
  ]);
});
