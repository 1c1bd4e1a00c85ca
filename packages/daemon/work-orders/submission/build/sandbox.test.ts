import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { openSandbox } from './sandbox.ts';

test('of hidden folders a build sees only Node.js and Corepack’s programs, also where a link leads to them', async ({
  skip,
}) => {
  skip(process.platform !== 'linux', 'needs bubblewrap');
  const place = {
    tree: temporaryFolder(),
    home: temporaryFolder(),
    repository: temporaryFolder(),
    folders: [],
  };
  // Elsewhere than what is hidden anyway.
  const drive = mkdtempSync('/var/tmp/drumel-');
  onTestFinished(() => rmSync(drive, { recursive: true }));
  for (const folder of ['tools', 'client', 'corepack'])
    mkdirSync(join(drive, 'real', folder), { recursive: true });
  writeFileSync(join(drive, 'real/client/.env'), 'secret');
  writeFileSync(join(drive, 'real/tools/node'), '#!/bin/sh\necho runs', { mode: 0o700 });
  const served = join(drive, 'served');
  symlinkSync('real', served);
  const env = { PATH: `${served}/client:${served}/tools:${process.env.PATH}` };
  vi.stubEnv('PATH', env.PATH);
  vi.stubEnv('COREPACK_HOME', join(served, 'corepack'));
  onTestFinished(() => void vi.unstubAllEnvs());

  const sandbox = await openSandbox({ ...place, hidden: [served, join(served, 'client')] });
  if (!sandbox.filesystemSandboxed) return skip('needs bubblewrap');
  const { output } = await sandbox.run(`node; ls -A ${served}/`, '', {
    ...{ env, timeoutMs: 20_000, signal: new AbortController().signal },
  });
  expect(output).toBe('runs\ncorepack\ntools\n');
});
