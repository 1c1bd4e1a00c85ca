/*
 * Runs the recovery handlers against a test world with a service and store files on disk. The
 * longest test exports a backup, stops the service, damages the stores in turn, then restores the
 * backup and switches folders; each step relies on what the one before it left behind. The others
 * cover a backup with a newer schema, a store that is missing, and a store that another connection
 * has locked.
 */
import { readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { writeArchive } from '#engine/backup/write-archive.ts';
import { type AskedBridge, askBridge } from '#test/support/ask-bridge.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { startWorld, type World } from '#test/world/world.ts';

const passphrase = 'seven words that only the owner knows';

/** As the window does, the test first asks the service itself: the application may not have noticed its end yet. */
async function stopService({ service }: World, ask: AskedBridge['ask']): Promise<void> {
  await service.stop();
  expect(await ask('app.status', {})).toMatchObject({ daemonConnected: false });
}

test('a lost workspace comes back from its backup while no service runs', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { ask } = await askBridge(world);
  await ask('sites.create', {
    name: 'Tidewell',
    domain: 'tidewell.example',
    url: 'https://tidewell.example',
  });
  const outputPath = join(temporaryFolder(), 'today.drumel-backup');
  // The export answers with a job, and the file is needed further down, so the test waits for the
  // job to end.
  const { job } = await ask('backup.export', { outputPath, passphrase });
  await ask('jobs.wait', { jobId: job.id, timeoutMs: 30_000 });
  // While the service is connected the status doesn't inspect the files or look for backups, so
  // both lists are empty although a backup has just been made.
  expect(await ask('recovery.status', {})).toMatchObject({ needed: false, stores: [], backups: [] });
  const isRunning = { details: { reason: 'daemon_running' } };
  // The phrase passes, because spaces and capitals are forgiven here. The refusal therefore comes
  // from the running service, and the folder needn't exist.
  await expect(
    ask('recovery.activate', { restoredDir: '/nowhere', confirmation: ' SWITCH ' }),
  ).rejects.toMatchObject(isRunning);

  await stopService(world, ask);
  const control = join(world.dataDir, 'control.db');
  // Kept in memory so that the store can be put back unharmed before the next kind of damage.
  const whole = readFileSync(control);
  const broken = Buffer.from(whole);
  // Fills bytes 100 to 8999. The first 100 bytes, the header of an SQLite file, stay as they were,
  // so the damage lies behind a header that still looks right.
  broken.fill(7, 100, 9000);
  writeFileSync(control, broken);
  expect(await ask('recovery.status', {})).toMatchObject({
    needed: true,
    problem: { title: 'control.db is damaged', choices: [{ id: 'restore_backup' }] },
  });
  writeFileSync(control, whole);
  // Cuts the store to no bytes at all. The control store is whole again by now, so the problem
  // reported must be this one.
  truncateSync(join(world.dataDir, 'gsc.db'));
  // The empty object matches whatever the first choice is; what counts is that a second one offers
  // to start this store again.
  expect(await ask('recovery.status', {})).toMatchObject({
    needed: true,
    problem: { title: 'gsc.db is empty', choices: [{}, { id: 'reinitialise_store', store: 'gsc' }] },
    backups: [{ path: outputPath, verified: true }],
  });

  await expect(
    ask('recovery.restoreToNewDir', { archivePath: outputPath, passphrase: 'wrong' }),
  ).rejects.toMatchObject({ details: { reason: 'wrong_passphrase' } });
  // The passphrase is right this time, so it is the shortened path that gets refused.
  await expect(
    ask('recovery.restoreToNewDir', { archivePath: outputPath, passphrase, targetDir: '~/back' }),
  ).rejects.toThrow('Give the whole path');
  const restored = await ask('recovery.restoreToNewDir', { archivePath: outputPath, passphrase });
  expect(restored).toMatchObject({
    sites: ['Tidewell'],
    revokedAgentTokens: 0,
    warnings: ['Paid checks', 'Reports published', 'On another computer'].map((begin) =>
      expect.stringMatching(new RegExp(`^${begin}`)),
    ),
  });
  const { targetDataDir: restoredDir } = restored;
  await expect(ask('recovery.activate', { restoredDir, confirmation: 'yes' })).rejects.toThrow(
    'Type "switch" to confirm. Nothing was changed.',
  );
  // The window asks how things stand as soon as the folders begin to move. No file may be opened there until they have.
  const [switched, status] = await Promise.all([
    ask('recovery.activate', { restoredDir, confirmation: 'switch' }),
    ask('recovery.status', {}),
  ]);
  // The restored data takes over the path that the workspace had before, so the active folder is
  // still world.dataDir, while the replaced one is found among the previous folders. No service is
  // there to connect to.
  expect(switched).toMatchObject({ activeDataDir: world.dataDir, connected: false });
  expect(status).toMatchObject({
    needed: false,
    problem: null,
    previousDataDirs: [switched.previousDataDir],
  });

  const { text } = await ask('recovery.copyDiagnostics', {});
  expect(text).toContain('Problem: none found by the read-only check\nStores:\n  control.db: ');
});

test('a backup of a newer version is refused as one, and not as a service that is away', async () => {
  const { ask } = await askBridge(await startWorld({ dueTasks: [] }));
  const archivePath = join(temporaryFolder(), 'newer.drumel-backup');
  // The control schema of 999 is what makes this backup newer than the program can read.
  const contents = {
    createdAt: '2026-12-08T00:00:00Z',
    workspaceId: 'w-1',
    activeGenerationId: 'gen-1',
    schemaVersions: { control: 999, dfs: 1, gsc: 1, workspace: 1 },
    files: [],
  };
  // The backup lists no files, so the writer has no reason to ask for a source; if it does, the
  // test fails.
  const sourceOf = () => expect.unreachable();
  await writeArchive({ path: archivePath, passphrase, contents, sourceOf });
  // The code matters here: a "maintenance" error would be read as a service that is away, so the
  // handler turns it into "conflict".
  await expect(ask('recovery.restoreToNewDir', { archivePath, passphrase })).rejects.toMatchObject({
    code: 'conflict',
    message: expect.stringContaining('made by a newer version'),
    next: 'Update Drumel, then restore the backup again.',
  });
});

test('a store that is lost is started again empty, once its name was typed', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { ask } = await askBridge(world);
  await stopService(world, ask);
  rmSync(join(world.dataDir, 'gsc.db'));
  expect(await ask('recovery.status', {})).toMatchObject({ needed: true });
  const again = (confirmation: string) => ask('recovery.reinitialiseStore', { store: 'gsc', confirmation });
  // Capitals count for this phrase, unlike for the switch of folders, though spaces around it are
  // forgiven.
  await expect(again('Reinitialise gsc')).rejects.toThrow('Type "reinitialise gsc" to confirm.');
  // What was being looked at before is no answer after it.
  const before = ask('recovery.status', {});
  expect(await again(' reinitialise gsc ')).toMatchObject({ file: 'gsc.db', connected: false });
  // The first status request was started without waiting, so its inspection may have begun before
  // the store was replaced. This one must not be given that older result.
  const after = ask('recovery.status', {});
  await before;
  expect(await after).toMatchObject({ needed: false, resets: [{ store: 'gsc' }] });
});

test('a store that is locked is not called damaged', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { ask } = await askBridge(world);
  await stopService(world, ask);
  const control = join(world.dataDir, 'control.db');
  // The block ends the life of the second connection, which closes it and frees the lock.
  {
    using other = new DatabaseSync(control);
    // The transaction is left open, so the exclusive lock is still held when the status is asked
    // for.
    other.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE; UPDATE service_config SET value = value');
    const status = await ask('recovery.status', {});
    // A store that can't be read for now is listed as unreadable, but that alone must not make a
    // recovery needed.
    expect(status).toMatchObject({
      needed: false,
      problem: null,
      stores: [{ integrity: 'unreadable' }, {}, {}, {}],
    });
  }
});
