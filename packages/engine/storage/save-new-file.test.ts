import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { renameToNew, saveNewFile } from './save-new-file.ts';

test('a new file or folder takes the place of none that is there', () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'may.html'), 'first');
  const paths = ['second', 'third'].map((text) => saveNewFile(folder, 'may.html', text));
  expect(paths).toEqual([join(folder, 'may-2.html'), join(folder, 'may-3.html')]);
  expect(
    ['may.html', 'may-2.html', 'may-3.html'].map((name) => readFileSync(join(folder, name), 'utf8')),
  ).toEqual(['first', 'second', 'third']);
  if (process.platform !== 'win32') expect(statSync(paths[0]!).mode & 0o777).toBe(0o600);
  const named = [1, 2].map(() => renameToNew(mkdtempSync(join(folder, 'new-')), '2026-11'));
  expect(named).toEqual([join(folder, '2026-11'), join(folder, '2026-11-2')]);
});

test.runIf(process.platform === 'linux')('a file that finds no room leaves nothing behind', () => {
  const folder = temporaryFolder();
  // The system then refuses the rest of a file, as it does on a full disk.
  const limitFiles = (bytes: string) =>
    execFileSync('prlimit', [`--pid=${process.pid}`, `--fsize=${bytes}:`]);
  limitFiles('1000');
  try {
    expect(() => saveNewFile(folder, 'may.html', 'x'.repeat(5000))).toThrow(/EFBIG/);
  } finally {
    limitFiles('unlimited');
  }
  expect(readdirSync(folder)).toEqual([]);
});
