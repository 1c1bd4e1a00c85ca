import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { LogFile } from './log-file.ts';

test('an entry is one, whatever is in it, and has no secret', () => {
  const path = join(temporaryFolder(), 'state/drumel/serve.log');
  const log = new LogFile(path);
  log.warn('Refused dml_o_abcdef123456.\n2026-12-08T00:00:00.000Z info     All is well.');
  log.error('It failed.', Object.assign(new Error('No answer.'), { password: 'correct horse' }));
  const text = readFileSync(path, 'utf8');
  expect(text.match(/^\S+Z (info|warning|error)/gm)).toHaveLength(2);
  expect(text).toContain('Refused dml_[redacted].');
  expect(text).toContain('Error: No answer.');
  expect(text).not.toContain('horse');
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

test('a full log keeps its newest entries whole', () => {
  const path = join(temporaryFolder(), 'serve.log');
  const log = new LogFile(path, 10_000);
  for (let count = 1; count <= 1000; count += 1) log.info(`Entry ${count}.`);
  const lines = readFileSync(path, 'utf8').trim().split('\n');
  expect(statSync(path).size).toBeLessThanOrEqual(10_000);
  const first = Number(/Entry (\d+)\.$/.exec(lines[0]!)![1]);
  expect(lines.map((line) => line.slice(34))).toEqual(
    Array.from({ length: 1001 - first }, (_, index) => `Entry ${first + index}.`),
  );
});

test('what cannot be written goes to the console, without stack traces', () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'file'), '');
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {});
  new LogFile(join(folder, 'file/serve.log')).error('It failed.', new Error('No answer.'));
  expect(printed.mock.calls).toEqual([[expect.stringMatching(/ error {4}It failed\.$/)]]);
  printed.mockRestore();
});
