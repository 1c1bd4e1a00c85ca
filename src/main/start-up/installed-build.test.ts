import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readDevOverrides } from '#engine/install/dev-overrides.ts';
import { pretendPlatform } from '#test/support/pretend.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { connectorOptions } from './connector-options.ts';
import { resolveInstalledBuild } from './installed-build.ts';

const env = { DRUMEL_DATA_DIR: ' /tmp/data ', DRUMEL_MCP_PORT: '43300 or so', DRUMEL_USER_DATA: ' ' };

test('a checkout can be pointed elsewhere, an installed build cannot', () => {
  const folder = temporaryFolder();
  expect(resolveInstalledBuild(folder)).toBeNull();
  expect(readDevOverrides(env, false)).toMatchObject({
    dataDir: '/tmp/data',
    mcpPort: 43300,
    userData: undefined,
  });

  mkdirSync(join(folder, 'cli'));
  const manifest = {
    format: 1,
    product: 'drumel',
    version: '1.0.0',
    cliEntry: 'dist/cli.js',
    cliCommand: '/usr/bin/drumel',
    nodeExecutable: './node',
    playbooksDir: '../playbooks',
    thirdPartyNotices: 'notices.html',
  };
  writeFileSync(join(folder, 'cli/install.json'), JSON.stringify(manifest));
  const installed = resolveInstalledBuild(folder);
  expect(installed).toMatchObject({ playbooksDir: join(folder, 'playbooks') });
  const overrides = readDevOverrides(env, true);
  expect(connectorOptions(installed, overrides)).toMatchObject({
    dataDir: undefined,
    mcpPort: 43287,
    cliEntryPath: join(folder, 'cli/dist/cli.js'),
    runtimeExecutable: join(folder, 'cli/node'),
    unitCliCommand: '/usr/bin/drumel',
  });

  writeFileSync(join(folder, 'cli/install.json'), '{}');
  expect(() => resolveInstalledBuild(folder)).toThrow('install.json');
});

test.each([
  ['darwin', false],
  ['win32', false],
  ['linux', true],
] as const)('whether a checkout uses the login service of %s: %s', (platform, uses) => {
  pretendPlatform(platform);
  expect(connectorOptions(null, readDevOverrides({}, false)).usesLoginService).toBe(uses);
});
