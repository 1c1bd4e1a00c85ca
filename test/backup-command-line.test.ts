/*
 * Runs the backup and restore commands against a running service, each test in temporary folders
 * of its own. `serve` starts the service, `drumel` runs one command and gives its exit code and
 * output, and `client` calls the service directly. In the first test each step builds on the one
 * before: back up, verify, restore, stop the service, activate, serve again.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { drumel, serve } from './support/drumel.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const piped = 'seven words that only the owner knows\n';

test('a workspace is backed up, restored and switched to in a terminal', async () => {
  const dataDir = join(temporaryFolder(), 'data');
  const options = ['--data-dir', dataDir];
  const { client, finished } = await serve(dataDir);
  await drumel(['sites', 'add', 'tidewell.example', ...options]);
  await client.call('mcp.tokens.create', { name: 'Laptop', grants: ['read'] });
  const folder = temporaryFolder();
  const file = join(folder, 'today.drumel-backup');
  expect(await drumel(['backup', 'export', file, ...options], {}, piped)).toMatchObject({
    code: 0,
    stdout: expect.stringContaining(`Backed up and checked: ${file} (`),
  });
  expect(await drumel(['backup', 'verify', file, ...options], {}, 'another one')).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('The passphrase does not open this backup.'),
  });
  expect((await drumel(['backup', 'verify', file, ...options], {}, piped)).stdout).toContain('is whole');

  const restored = join(dataDir, '..', 'back');
  const { code, stdout } = await drumel(['restore', file, '--to', restored, ...options], {}, piped);
  expect(code).toBe(0);
  expect(stdout).toContain("The agents' tokens in it no longer hold.");
  expect(stdout).toContain(`restore activate ${restored} --data-dir ${dataDir}`);
  expect((await drumel(['restore', 'activate', restored, ...options])).stderr).toContain('is still running');
  // Activation is refused while the service runs, so its process must have ended before the next
  // try.
  await client.call('daemon.shutdown');
  await finished;
  // The dot at the end has to be dropped from the path, since the service is started below on the
  // same folder without it.
  expect(await drumel(['restore', 'activate', restored, '--data-dir', `${dataDir}.`])).toMatchObject({
    code: 0,
    stdout: expect.stringContaining('To go back to it, close Drumel'),
  });
  // A new computer has no workspace yet.
  const unborn = `${dataDir}-new`;
  expect((await drumel(['doctor', '--data-dir', `${unborn}.`])).stdout).toContain(`${unborn} does not exist`);
  const again = await serve(dataDir);
  expect((await again.client.call('sites.list')).sites).toHaveLength(1);
  expect(await again.client.call('backup.schedule')).toMatchObject({ stale: false });
});

test('a new passphrase may be piped in twice, and one of two lines from before opens its backups', async () => {
  const dataDir = temporaryFolder();
  const options = ['--data-dir', dataDir];
  const { client } = await serve(dataDir);
  const file = join(temporaryFolder(), 'a.drumel-backup');
  const backUp = (given: string) => drumel(['backup', 'export', file, ...options], {}, given);
  const open = async (given: string) =>
    (await drumel(['backup', 'verify', file, ...options], {}, given)).code;
  expect(await backUp(`${piped}another one\n`)).toMatchObject({
    code: 1,
    stderr: 'The two passphrases differ. Nothing was done.\n',
  });
  // Two equal lines count as one passphrase given twice, and Windows line ends don't become part
  // of it.
  expect((await backUp(piped.replace('\n', '\r\n').repeat(2))).code).toBe(0);
  expect([await open(piped), await open(piped.repeat(2))]).toEqual([0, 0]);

  rmSync(file);
  // Here the passphrase is both lines with the break between them. One line then fails with 1 and
  // both succeed with 0, so `verify` has to try the whole text as well as a single line.
  await client.call('backup.export', { outputPath: file, passphrase: `${piped}${piped}`.trimEnd() });
  expect([await open(piped), await open(piped.repeat(2))]).toEqual([1, 0]);
});

test('a service that is killed while it makes a backup leaves nothing of it', async () => {
  const dataDir = join(temporaryFolder(), 'data');
  const folder = temporaryFolder();
  const { client, child, finished } = await serve(dataDir);
  const backup = { outputPath: join(folder, 'a.drumel-backup'), passphrase: piped, async: true };
  const copies = join(dataDir, '.backup-copies');
  await client.call('backup.export', backup);
  // The copy is there only for a while, hence a look every millisecond. Until the folder exists
  // `readdirSync` throws, and `waitFor` tries again.
  await vi.waitFor(() => expect(readdirSync(copies)).toHaveLength(1), { timeout: 60_000, interval: 1 });
  // SIGKILL can't be caught, so the process can't tidy up after itself and the next start on the
  // same folder has to.
  child.kill('SIGKILL');
  await finished;
  await serve(dataDir);
  await vi.waitFor(
    () => {
      expect(readdirSync(folder)).toEqual([]);
      expect(existsSync(copies) && readdirSync(copies).length > 0).toBe(false);
    },
    { timeout: 60_000 },
  );
});
