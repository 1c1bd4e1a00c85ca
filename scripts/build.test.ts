import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { build } from './build.ts';

test.each([
  ['the record is cut off', (dist: string) => writeFileSync(join(dist, 'files.json'), '{ "package')],
  ['the program is gone', (dist: string, folder: string) => rmSync(join(dist, folder), { recursive: true })],
  [
    'the program is empty',
    (dist: string, folder: string) => writeFileSync(join(dist, folder, 'hello.js'), ''),
  ],
])('a build is made again when %s', async (_, damage) => {
  const dist = temporaryFolder();
  const source = join(temporaryFolder(), 'hello.ts');
  writeFileSync(source, "export const launch = () => 'hello';");
  const program = { dist, source, workers: [] };
  await build(program);
  damage(dist, readdirSync(dist).find((name) => /^[0-9a-f]{12}$/.test(name))!);
  const { launch } = await import(pathToFileURL(await build(program)).href);
  expect(launch()).toBe('hello');
});
