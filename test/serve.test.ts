/*
 * Starts services as processes of their own on temporary data folders, then disturbs them with
 * signals, moved files or damage, and checks how they end and what they say. A test usually keeps
 * the child, a client for calls and the promise "finished", which gives the exit code and the
 * output. Many tests end by starting another service on the same folder, since only that shows
 * that the data and the socket are still usable. Where a successor or a check depends on the first
 * process being gone, "finished" is awaited before it.
 */
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  globSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { pingDaemon, waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { run } from '#engine/storage/query.ts';
import { acquireServiceLock, serviceLockHolder } from '#engine/storage/service-lock.ts';
import { buildCli } from '../scripts/build.ts';
import { damageIndex } from './support/damage-index.ts';
import { drumel, serve, startDrumel } from './support/drumel.ts';
import { openWorkspace } from './support/open-workspace.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

/**
 * The domain and address follow from the slug: "kept" becomes kept.example.com, so sites with
 * different slugs don't share a domain.
 */
const site = (slug: string) => {
  const domain = `${slug}.example.com`;
  return { slug, name: slug, domain, url: `https://${domain}` };
};

test('a second service leaves the workspace to the first', async () => {
  const dataDir = temporaryFolder();
  const { child, client } = await serve(dataDir);
  expect(await drumel(['serve', '--data-dir', dataDir])).toEqual({
    code: 0,
    stdout: 'Another Drumel service already holds this workspace.\n',
    stderr: '',
  });
  // The same process id shows that the first service still answers on the socket, not a successor
  // that took it over.
  expect((await client.call('daemon.ping')).pid).toBe(child.pid);
});

test('a service waits for one that is just ending', async () => {
  const dataDir = temporaryFolder();
  // The test holds the lock itself and lets go after 600 ms. A service that gave up at the first
  // attempt would have ended by then, and the ping would find nobody.
  const ending = (await acquireServiceLock(join(dataDir, 'service-lock.db'), 'inst_ending'))!;
  setTimeout(ending.release, 600);
  const { child, client } = await serve(dataDir);
  expect((await client.call('daemon.ping')).pid).toBe(child.pid);
});

test('of two services that start at once one leaves, and none follows the other when that is stopped', async () => {
  const dataDir = temporaryFolder();
  const both = await Promise.all([0, 1].map(() => startDrumel(['serve', '--data-dir', dataDir])));
  await waitForDaemon({ dataDir }, { timeoutMs: 60_000, intervalMs: 10 });
  // One stop has to be enough. Had the loser kept waiting for the lock, it would take over now,
  // its "finished" would not resolve, and the lock would have a holder again.
  expect((await drumel(['stop', '--data-dir', dataDir])).code).toBe(0);
  const ends = await Promise.all(both.map(({ finished }) => finished));
  expect(ends.map(({ code }) => code)).toEqual([0, 0]);
  expect(serviceLockHolder(join(dataDir, 'service-lock.db'))).toBeNull();
});

test.each([
  ['moved', (dataDir: string) => renameSync(dataDir, `${dataDir}-moved`), [], 1],
  // It starts another one after a failure, which would make an empty workspace there.
  [
    'deleted under a login service',
    (dataDir: string) => rmSync(dataDir, { recursive: true }),
    ['--launched-by', 'systemd'],
    0,
  ],
  [
    'deleted file by file',
    (dataDir: string) => {
      // The lock and the control database go first and the folder follows half a second later, so
      // for a while the service faces a folder that exists but lacks these two files.
      for (const file of ['service-lock.db', 'control.db']) rmSync(join(dataDir, file));
      setTimeout(() => rmSync(dataDir, { recursive: true }), 500);
    },
    [],
    1,
  ],
] as const)(
  'a service whose data folder is %s saves nothing more and ends, whatever is there by then',
  async (_, lose, options, code) => {
    const parent = temporaryFolder();
    // The socket lies beside the data folder and not in it, so the client can still reach the
    // service once the folder is gone.
    const socket = join(parent, 'daemon.sock');
    const dataDir = join(parent, 'data');
    const first = await startDrumel(['serve', '--data-dir', dataDir, '--socket', socket, ...options]);
    const client = new DaemonClient({ socketPath: socket });
    await vi.waitUntil(() => client.ping().catch(() => null), 60_000);
    lose(dataDir);
    await expect(client.call('sites.create', site('lost'))).rejects.toMatchObject({
      code: 'storage_unavailable',
      message: expect.stringContaining('The data folder was moved or deleted'),
    });
    client.close();
    expect(await first.finished).toMatchObject({
      code,
      stderr: expect.stringContaining('The data folder was moved or deleted'),
    });
    // The service must not make the folder anew while it ends, or an empty workspace would stand
    // where the lost one was.
    expect(existsSync(dataDir)).toBe(false);
  },
);

test('a service whose own program is moved ends, before anything is asked of it', async () => {
  const dataDir = temporaryFolder();
  const program = join(temporaryFolder(), 'drumel');
  const build = dirname(await buildCli());
  cpSync(build, join(program, 'cli/dist'), { recursive: true });
  // The build is copied to cli/dist, and what lies two folders above it is only linked, so the
  // program finds its package and modules in a folder that can be moved as a whole.
  for (const name of ['package.json', 'node_modules'])
    symlinkSync(join(build, '../..', name), join(program, name));
  const entry = join(program, 'cli/dist/cli.js');
  const { finished } = await startDrumel(['serve', '--data-dir', dataDir], {}, '', entry);
  await vi.waitUntil(() => pingDaemon({ dataDir }).catch(() => null), 60_000);
  // As an update does.
  rmSync(entry);
  // The loss of the entry file alone must not end the service; only the move of the whole folder,
  // next, may do that.
  expect(await pingDaemon({ dataDir })).not.toBeNull();
  renameSync(program, `${program}-moved`);
  expect(await finished).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('The folder of Drumel itself was moved or deleted'),
  });
  // The data folder was not touched, so a service from the usual place has to be able to use it at
  // once.
  await serve(dataDir);
});

const DATABASES = ['control.db', 'dfs.db', 'gsc.db', 'generations/g0001/workspace.db'];

test.each(DATABASES)(
  'a service whose %s is replaced ends, and says how to go back to what it held',
  async (file) => {
    const dataDir = join(temporaryFolder(), 'data');
    const path = join(dataDir, file);
    const [other, otherLock] = ['other.db', 'other-lock.db'].map((name) => join(dataDir, '..', name));
    const lock = join(dataDir, 'service-lock.db');
    // The copies are taken from a closed workspace without sites. Put in place later, they know
    // nothing of "kept", which only the running service has saved.
    (await openWorkspace({ dataDir })).close();
    copyFileSync(path, other!);
    copyFileSync(lock, otherLock!);
    const { finished, client } = await serve(dataDir);
    await client.call('sites.create', site('kept'));
    // Another computer's service has written to its own lock.
    renameSync(otherLock!, lock);
    renameSync(other!, path);
    await expect(client.call('sites.create', site('lost'))).rejects.toMatchObject({
      code: 'storage_unavailable',
      message: expect.stringContaining(`replaced or deleted ${file}`),
    });
    expect((await finished).code).toBe(1);
    // SQLite takes a -wal file beside a database for that database's own log, so one left by the
    // old file must not end up next to its replacement.
    expect(existsSync(`${path}-wal`)).toBe(false);

    // The slice cuts off ".db": for control.db the pattern is control-until-*.db, in the same
    // folder. That copy holds what the service had when its file was replaced.
    const [copy] = globSync(`${path.slice(0, -3)}-until-*.db`);
    const next = await serve(dataDir);
    const inbox = async ({ client }: typeof next) => (await client.call('triage.list', {})).items;
    expect(await inbox(next)).toContainEqual(
      expect.objectContaining({
        title: `Another program replaced ${basename(file)}`,
        detail: expect.stringContaining(`as ${relative(dataDir, copy!)}. To go back to it, close Drumel`),
      }),
    );
    // The service has to be stopped before the files are exchanged, or this would be one more
    // replacement under a running service.
    await drumel(['stop', '--data-dir', dataDir]);
    renameSync(path, other!);
    renameSync(copy!, path);
    const back = await serve(dataDir);
    // The list must match in length too, so "kept" is back and the refused "lost" was not saved.
    expect((await back.client.call('sites.list')).sites).toMatchObject([{ slug: 'kept' }]);
    expect((await inbox(back)).filter(({ kind }) => kind === 'backup_stale')).toEqual([]);
  },
);

test.each([
  ...DATABASES.map((file): [string, string[]] => [file, [file]]),
  ['the folder of generations', ['generations']],
  // As a program does that clears up.
  ['every database file', ['service-lock.db', ...DATABASES]],
  ['all that it saw', ['']],
])('a service goes on, and loses nothing, after another program deleted %s', async (_, files) => {
  const dataDir = join(temporaryFolder(), 'data');
  const { child, finished, client } = await serve(dataDir);
  await client.call('sites.create', site('before'));
  for (const file of files) {
    // The star also catches the files that SQLite keeps beside a database, such as control.db-wal
    // and control.db-shm. The folder of generations needs the recursive removal.
    for (const path of globSync(join(dataDir, `${file}*`))) rmSync(path, { recursive: true });
  }
  await client.call('sites.create', site('after'));
  // The service may be out of reach for a moment after such a deletion, so the test pings until it
  // answers before it sends the signal.
  await vi.waitUntil(() => pingDaemon({ dataDir }).catch(() => null), 60_000);
  child.kill('SIGTERM');
  // The signal goes to the first process, and its code 0 shows that it lived through the deletion
  // and then ended in the normal way.
  expect((await finished).code).toBe(0);
  const next = await serve(dataDir);
  expect((await next.client.call('sites.list')).sites).toHaveLength(2);
});

test('a service whose data folder was replaced ends by itself, and leaves its follower its socket', async () => {
  const dataDir = join(temporaryFolder(), 'data');
  const { finished } = await serve(dataDir);
  rmSync(dataDir, { recursive: true });
  // The second service starts without waiting for the first to end, so for a time both may be
  // alive with the same socket path.
  const { client } = await serve(dataDir);
  expect((await finished).code).toBe(1);
  expect(await client.call('sites.create', site('kept'))).toBeTruthy();
  // Pinged after the first service has ended: had it removed the socket path on its way out, it
  // would have taken its follower's socket with it.
  expect(await pingDaemon({ dataDir }, 60_000)).not.toBeNull();
});

test('a service on a damaged warehouse ends, and none starts until the file is replaced', async () => {
  const dataDir = temporaryFolder();
  const options = ['--data-dir', dataDir];
  const manager = await openWorkspace({ dataDir });
  const query = 'emergency plumber';
  run(manager.gsc.db, 'INSERT INTO gsc_queries (query_text) VALUES (:query)', { query });
  manager.close();
  damageIndex(join(dataDir, 'gsc.db'), query);
  // The order counts, because the same command runs twice: the first start ends with the one
  // reason, the second with the other.
  for (const reason of ['gsc.db is damaged', 'gsc.db failed PRAGMA integrity_check'])
    expect(await drumel(['serve', ...options])).toMatchObject({
      code: 1,
      stderr: expect.stringContaining(reason),
    });
  expect((await drumel(['doctor', ...options])).stdout).toContain('gsc.db is damaged');
  rmSync(join(dataDir, 'gsc.db'));
  await drumel(['store', 'reinit', 'gsc', ...options]);
  await serve(dataDir);
});

test('an older warehouse that is put in place before the first look for damage is not called damaged', async () => {
  const dataDir = temporaryFolder();
  const gscDb = join(dataDir, 'gsc.db');
  const older = join(temporaryFolder(), 'gsc.db');
  // Closed before it is copied, so that the copy doesn't miss anything that was still in the log.
  (await openWorkspace({ dataDir })).close();
  copyFileSync(gscDb, older);
  const { finished } = await serve(dataDir);
  // The checkpoint at the start of each round moves the log into the database file. The 20,000
  // rows of the first round thus make the file grow, and the 2,000 of the second are left in a log
  // that refers to pages beyond the end of the older file.
  using db = new DatabaseSync(gscDb);
  // Beside the older one, a log that names pages which only the newer one has.
  for (const count of [20_000, 2_000])
    db.exec(`
      PRAGMA wal_checkpoint;
      WITH RECURSIVE each (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM each WHERE number < ${count})
      INSERT INTO gsc_queries (query_text) SELECT ${count} || ' of ' || number FROM each`);
  renameSync(older, gscDb);
  expect((await finished).stderr).toContain('replaced or deleted gsc.db');
  await serve(dataDir);
});

test('killed at any moment, the service starts again and has everything it confirmed', async () => {
  const dataDir = temporaryFolder();
  const confirmed: string[] = [];
  // The first kills come amid the creation of the workspace, the last amid writes, however slow the computer is.
  for (const moment of [60, 90, 120, 150, 200, 300, null]) {
    const { child, finished } = await startDrumel(['serve', '--data-dir', dataDir]);
    // A number is a delay in milliseconds. The last round, null, instead waits until more than
    // five sites are confirmed in all, so that some are there to be checked even on a slow
    // computer.
    const due = moment === null ? vi.waitUntil(() => confirmed.length > 5, 60_000) : wait(moment);
    // With finally the child is killed even if that wait times out. Otherwise the loop below,
    // which runs until child.killed is set, would go on for good.
    const killed = due.finally(() => child.kill('SIGKILL'));
    const client = new DaemonClient({ dataDir });
    for (let count = 0; !child.killed; count += 1) {
      const slug = `site-${moment}-${count}`;
      // A slug counts as confirmed only once its answer has arrived. A failed call is expected
      // while the service is still starting or already dead; after 5 ms the loop tries the next
      // slug.
      await client.call('sites.create', site(slug)).then(
        () => confirmed.push(slug),
        () => wait(5),
      );
    }
    client.close();
    await killed;
    // Node gives null as the exit code of a process that a signal ended, so the service did not
    // end by itself before the kill.
    expect((await finished).code).toBeNull();
  }
  // SIGKILL leaves no time to tidy up: the socket file is still there, but nobody answers on it.
  // The next service has to get past such a leftover.
  expect(existsSync(join(dataDir, 'daemon.sock'))).toBe(true);
  expect(await pingDaemon({ dataDir })).toBeNull();

  const { client } = await serve(dataDir);
  const { sites } = await client.call('sites.list');
  // There may be more sites than confirmed ones, since a kill can fall between the saving and the
  // answer. None of the confirmed may be missing.
  expect(sites.map(({ slug }) => slug)).toEqual(expect.arrayContaining(confirmed));
  expect((await drumel(['doctor', '--data-dir', dataDir, '--json'])).stdout).toContain('All 4 are sound');
});

test.each(['SIGTERM', 'SIGINT'] as const)('%s ends the service once it has answered', async (signal) => {
  const dataDir = temporaryFolder();
  const { child, client, finished } = await serve(dataDir);
  await client.call('daemon.ping');
  // Takes a while: a thread has to start that asks the keyring.
  const status = client.call('auth.status');
  // This second ping gives the status request, sent before it and not awaited, time to reach the
  // service, so that the signal comes while there is something to answer.
  await client.call('daemon.ping');
  child.kill(signal);
  expect(await status).toHaveProperty('googleAccess');
  expect(await finished).toMatchObject({
    code: 0,
    stdout: expect.stringContaining('The service has stopped.'),
  });
  expect(existsSync(join(dataDir, 'daemon.sock'))).toBe(false);
});

test('a socket that others could use is refused, and the next service makes it private', async () => {
  const dataDir = temporaryFolder();
  const socket = join(dataDir, 'daemon.sock');
  const { child, finished } = await serve(dataDir);
  chmodSync(socket, 0o660);
  const refused = 'Daemon socket is open to other users (it must be mode 0600); refusing to connect.';
  expect(await drumel(['status', '--data-dir', dataDir])).toMatchObject({
    code: 1,
    stderr: expect.stringContaining(refused),
  });
  const { code, stdout } = await drumel(['doctor', '--data-dir', dataDir]);
  expect(code).toBe(1);
  expect(stdout).toContain(refused);
  // The doctor can't use the socket either, yet still has to name the process that holds the
  // workspace.
  expect(stdout).toContain(`Process ${child.pid}`);

  // SIGKILL and not SIGTERM, which would remove the socket: here the file with mode 0660 stays
  // behind, and the next service has to replace it with a private one.
  child.kill('SIGKILL');
  await finished;
  await serve(dataDir);
  expect(statSync(socket).mode & 0o777).toBe(0o600);
});

test('a folder made beforehand serves as data directory, unless others may be using it', async () => {
  const made = join(temporaryFolder(), 'made');
  mkdirSync(made, { mode: 0o755 });
  await drumel(['run-due', '--data-dir', made]);
  expect(await drumel(['stop', '--data-dir', made])).toMatchObject({
    stdout: 'The service has stopped. An open Drumel window starts it again.\n',
  });
  // The folder was empty, so it is taken over and closed to others: 0755 becomes 0700.
  expect(statSync(made).mode & 0o777).toBe(0o700);

  const shared = join(temporaryFolder(), 'shared');
  mkdirSync(shared, { mode: 0o755 });
  // This one file is what sets the folder apart from the first. It may belong to somebody's other
  // work, so the service names the command instead of changing the mode itself.
  writeFileSync(join(shared, 'notes.txt'), '');
  expect(await drumel(['serve', '--data-dir', shared])).toMatchObject({
    code: 1,
    stderr: expect.stringContaining(`\`chmod 700 ${shared}\` closes it to them.`),
  });
  expect(existsSync(join(shared, 'control.db'))).toBe(false);
});

test.runIf(process.platform === 'linux')(
  'a data folder that can not be made is refused at once',
  async () => {
    // Not even root can make a folder in /proc, which only Linux has.
    expect(await drumel(['serve', '--data-dir', '/proc/drumel'])).toMatchObject({ code: 1 });
  },
);

test('a socket path that something else uses is left alone', async () => {
  const dataDir = temporaryFolder();
  await serve(dataDir);
  writeFileSync(join(dataDir, 'notes.txt'), 'mine');
  // The first path is the socket of a running service, the second an ordinary file. Neither may be
  // removed to make room, which the two checks after the loop confirm.
  for (const name of ['daemon.sock', 'notes.txt']) {
    const socket = join(dataDir, name);
    expect(await drumel(['serve', '--data-dir', temporaryFolder(), '--socket', socket])).toMatchObject({
      code: 1,
      stderr: expect.stringContaining(`${socket} is in use by something else.`),
    });
  }
  expect(readFileSync(join(dataDir, 'notes.txt'), 'utf8')).toBe('mine');
  expect(await pingDaemon({ dataDir }, 60_000)).not.toBeNull();
});

test('a service that cannot start says why, and the doctor what helps', async () => {
  const dataDir = temporaryFolder();
  const options = ['--data-dir', dataDir];
  const { child, finished } = await serve(dataDir);
  child.kill('SIGTERM');
  await finished;
  rmSync(join(dataDir, 'gsc.db'));
  expect(await drumel(['serve', ...options, '--launched-by', 'app'])).toEqual({
    code: 1,
    stdout: '',
    stderr: expect.stringMatching(
      /^This Drumel workspace is established, but gsc\.db is missing; .+\nRestore .+\n$/,
    ),
  });
  const { code, stdout } = await drumel(['doctor', ...options]);
  expect(code).toBe(1);
  expect(stdout).toContain('gsc.db is missing');
  expect(stdout).toContain(`drumel -- store reinit gsc --data-dir ${dataDir}\``);
  expect((await drumel(['logs', ...options])).stdout).toContain('The service could not start.');
  expect((await drumel(['store', 'reinit', 'gsc', ...options])).stdout).toBe(
    'gsc.db is there again, empty.\n',
  );
  // A folder under the name of the database makes a file that exists but can't be opened, a
  // different case from the missing one above. The real file is put back afterwards, so the last
  // start must succeed.
  renameSync(join(dataDir, 'control.db'), join(dataDir, 'control'));
  mkdirSync(join(dataDir, 'control.db'));
  expect((await drumel(['doctor', ...options])).stdout).toContain('control.db could not be opened');
  rmdirSync(join(dataDir, 'control.db'));
  renameSync(join(dataDir, 'control'), join(dataDir, 'control.db'));
  await serve(dataDir);

  const link = join(temporaryFolder(), 'drumel');
  // The link itself exists while its target does not. Advice that a first start makes the folder
  // would be wrong here, as the data may just be on a drive that isn't connected.
  symlinkSync('/unplugged/drumel', link);
  const { stdout: told } = await drumel(['doctor', '--data-dir', link]);
  expect(told).toContain(`${link} is a link to /unplugged/drumel, which isn't there.`);
  expect(told).not.toContain('The first start makes one.');
});

test('a service that hangs is told of soon', async () => {
  const dataDir = temporaryFolder();
  const { child } = await serve(dataDir);
  // A stopped process keeps its socket, and the system still accepts connections for it, so the
  // caller gets no error and has to give up waiting by itself.
  child.kill('SIGSTOP');
  expect(await drumel(['status', '--data-dir', dataDir])).toMatchObject({
    code: 1,
    stderr: expect.stringContaining('The Drumel daemon is running but did not answer.'),
  });
});
