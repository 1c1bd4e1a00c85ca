import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { loadInstallManifest, parseInstallManifest } from './install-manifest.ts';

const manifest = {
  format: 1,
  product: 'drumel',
  version: ' 1.2.0 ',
  cliEntry: 'lib/cli.js',
  cliCommand: '/usr/bin/drumel',
  nodeExecutable: './bin/node',
  playbooksDir: '../playbooks',
  thirdPartyNotices: 'notices.txt',
};

test('a manifest names the parts of its build, from its own folder', () => {
  const folder = temporaryFolder();
  expect(loadInstallManifest(folder)).toBeNull();
  writeFileSync(join(folder, 'install.json'), JSON.stringify({ ...manifest, later: true }));
  expect(loadInstallManifest(folder)).toEqual({
    manifestPath: join(folder, 'install.json'),
    version: '1.2.0',
    cliEntry: join(folder, 'lib/cli.js'),
    cliCommand: '/usr/bin/drumel',
    nodeExecutable: join(folder, 'bin/node'),
    playbooksDir: join(folder, '../playbooks'),
    thirdPartyNotices: join(folder, 'notices.txt'),
    appExecutable: null,
    macNativeModule: null,
    macTeamId: null,
  });
});

test.each([
  [{ format: '1' }, 'unsupported format "1" (expected 1).'],
  [{ format: undefined }, 'unsupported format none (expected 1).'],
  [{ product: 'other' }, 'product must be "drumel".'],
  [{ version: ' ' }, '"version" must be a non-empty string.'],
  [{ cliEntry: '/lib/cli.js' }, '"cliEntry" must be relative to the manifest directory.'],
  [
    { cliCommand: 'drumel' },
    '"cliCommand" must be an absolute path, or relative to the manifest starting with ./ or ../.',
  ],
  [{ appExecutable: null }, '"appExecutable" must be a non-empty string.'],
  [{ macTeamId: 'abcde12345' }, '"macTeamId" must be a 10-character Apple Team ID.'],
])('a manifest with %o is refused', (change, problem) => {
  const text = JSON.stringify({ ...manifest, ...change });
  expect(() => parseInstallManifest(text, 'app/install.json')).toThrow(
    expect.objectContaining({ name: 'Error', message: `app/install.json: ${problem}` }),
  );
});

test('what is no JSON object is refused', () => {
  expect(() => parseInstallManifest('{', 'install.json')).toThrow(/^install\.json: not valid JSON \(.+\)\.$/);
  expect(() => parseInstallManifest('[]', 'install.json')).toThrow('install.json: expected a JSON object.');
});
