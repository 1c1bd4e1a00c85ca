/*
 * Tests opening, closing and recovering a workspace with real files and real processes. A typical
 * case opens a workspace, here or in a child started by startHolder, closes or kills it, alters
 * the files on disk and opens it again. The child stores the setting 'kept' and is ended by
 * SIGKILL, so it never closes its databases; whether a later open reads that setting shows if its
 * write-ahead log was recovered. Other outcomes are read from the error details, lostFiles and
 * copiesOfReplaced.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  cpSync,
  existsSync,
  globSync,
  linkSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join, relative } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { damageIndex } from '#test/support/damage-index.ts';
import { filesOf } from '#test/support/files-of.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { inspectStores } from '../../daemon/inspect-stores.ts';
import { problemFromInspection } from '../../daemon/storage-problem.ts';
import { getConfig, setConfig } from '../control/service-config.ts';
import { copiesOfReplaced } from '../copies-of-replaced.ts';
import { get } from '../query.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import { schemaTargetVersion } from '../schema-definition.ts';
import { reserveSpend } from '../spend/reserve-spend.ts';
import { APPLICATION_IDS } from '../sqlite-file.ts';
import { STORAGE_BOOTSTRAP_CONFIG_KEY } from './open-stores.ts';

/** Another process that opens the workspace and keeps it. Answers once it is about to. */
async function startHolder(dataDir: string) {
  // Prints twice: 'opening' before the workspace is opened, and 'open' once the setting is stored.
  // startHolder waits for the first; a test that needs the workspace held waits for one more
  // 'data' event. The global keeps the manager from being collected, and the interval keeps the
  // process alive.
  const script = `
    import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
    import { setConfig } from '#engine/storage/control/service-config.ts';
    process.stdout.write('opening');
    const manager = globalThis.manager = await WorkspaceManager.open({ dataDir: ${JSON.stringify(dataDir)} });
    setConfig(manager.control, 'kept', 'in the log');
    process.stdout.write('open');
    setInterval(() => {}, 1000);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Also runs when a test fails half-way, so no child outlives it. Killing one that has already
  // exited does nothing.
  onTestFinished(() => {
    child.kill('SIGKILL');
  });
  await once(child.stdout, 'data');
  return child;
}

test('the first start creates the workspace and hands over the owner token, later ones open it', async () => {
  const dataDir = temporaryFolder();
  const first = await openWorkspace({ dataDir });
  expect(first.mintedOwnerToken).toMatch(/^dml_o_/);
  expect(getConfig(first.control, 'storage.bootstrap')).toBe('complete');
  first.close();
  // A second close must do nothing, whereas other work on a closed manager is refused.
  first.close();
  await expect(first.upgradeGeneration()).rejects.toThrow('WorkspaceManager is closed.');
  const second = await openWorkspace({ dataDir });
  expect(second.mintedOwnerToken).toBeUndefined();
  expect(second.authority).toEqual(first.authority);
});

test('a first start that is killed at any moment is finished by the next one', async () => {
  // Gives 0, 6, 12 and so on up to 90 milliseconds after the child says it is about to open, so
  // the kills are spread over the stages of a first start.
  const delays = Array.from({ length: 16 }, (_, index) => index * 6);
  await Promise.all(
    delays.map(async (delay) => {
      const dataDir = temporaryFolder();
      const child = await startHolder(dataDir);
      await wait(delay);
      child.kill('SIGKILL');
      await once(child, 'exit');
      const manager = await openWorkspace({ dataDir });
      expect(manager.verifyActiveGeneration()).toBe(schemaTargetVersion(WORKSPACE_SCHEMA_DEFINITION));
      expect(manager.lostFiles()).toEqual([]);
    }),
  );
});

test('a log that a first start left, and the next one replaces, is not taken for lost', async () => {
  const manager = await openWorkspace();
  // Makes the next open treat this as a first start that never finished, so it may replace the
  // workspace file.
  setConfig(manager.control, STORAGE_BOOTSTRAP_CONFIG_KEY, 'pending');
  manager.close();
  const { activeWorkspaceDbPath, layout } = manager;
  const begun = join(temporaryFolder(), 'begun.db');
  // Stays open until the test ends. Closing the last connection would write the log into the
  // database and delete it, and there would be no -wal file to copy.
  using db = new DatabaseSync(begun);
  db.exec(`PRAGMA application_id = ${APPLICATION_IDS.workspace}; PRAGMA journal_mode = WAL`);
  // Leaves entries in the log but no table in the database, like a start that was cut off before
  // it had built anything.
  db.exec('CREATE TABLE first (text); DROP TABLE first');
  for (const end of ['', '-wal']) copyFileSync(begun + end, activeWorkspaceDbPath + end);
  expect((await openWorkspace({ dataDir: layout.root })).lostFiles()).toEqual([]);
});

test('a second process is let in only once the first is gone', async () => {
  const dataDir = temporaryFolder();
  const child = await startHolder(dataDir);
  // The second output means the child has finished opening and therefore holds the lock.
  await once(child.stdout, 'data');
  await expect(openWorkspace({ dataDir })).rejects.toMatchObject({
    message: 'Drumel workspace is already locked by another active instance.',
    next: expect.stringContaining('Stop the running daemon'),
  });
  child.kill('SIGKILL');
  await once(child, 'exit');
  await openWorkspace({ dataDir });
});

test.each(['control.db', 'dfs.db', 'gsc.db', 'generations/g0001/workspace.db'])(
  '%s missing, empty, cut short, damaged or foreign is refused, and nothing is created or changed',
  async (file) => {
    const manager = await openWorkspace();
    // Closed before it is copied, so that each kind of damage starts from the same sound folder.
    manager.close();
    const foreign = join(temporaryFolder(), 'notes.db');
    const notes = new DatabaseSync(foreign);
    notes.exec('PRAGMA journal_mode = WAL; CREATE TABLE notes (text TEXT)');
    notes.close();
    const damages: [string, (path: string) => void][] = [
      ['store_missing', (path) => rmSync(path)],
      ['store_missing', (path) => truncateSync(path)],
      ['store_corrupt', (path) => truncateSync(path, statSync(path).size - 8192)],
      ['store_corrupt', (path) => writeFileSync(path, 'no database at all'.repeat(1000))],
      ['foreign_database', (path) => copyFileSync(foreign, path)],
    ];
    for (const [reason, damage] of damages) {
      const dataDir = temporaryFolder();
      cpSync(manager.layout.root, dataDir, { recursive: true });
      damage(join(dataDir, file));
      // The lock database is left out of the comparison, since trying to open the workspace uses
      // it even when the stores are then refused. The snapshot is taken after the damage, so it
      // shows only what the refused open did.
      const { 'service-lock.db': _, ...before } = filesOf(dataDir);
      await expect(openWorkspace({ dataDir })).rejects.toMatchObject({
        details: { reason },
        next: expect.stringContaining(`Restore ${file} from a Drumel backup.`),
      });
      const { 'service-lock.db': __, ...after } = filesOf(dataDir);
      expect(after).toEqual(before);
    }
  },
);

test('a spend ledger that its indexes contradict is refused, since it could let a cap be passed', async () => {
  const manager = await openWorkspace();
  const spender = 'the site that spends';
  // Puts a row with a known site into the ledger, so that there is an index entry to damage.
  // SQLite's quick_check doesn't compare indexes with their tables, which is why integrity_check
  // is expected to find this.
  reserveSpend(manager.dfs, { command: 'serp', endpoint: '/v3/serp', estimatedMicros: 1, siteUid: spender });
  manager.close();
  damageIndex(manager.layout.dfsDb, spender);
  await expect(openWorkspace({ dataDir: manager.layout.root })).rejects.toMatchObject({
    details: { reason: 'store_corrupt', store: 'dfs', check: 'integrity_check' },
  });
});

test('a warehouse known to be damaged is refused until another file takes its place', async () => {
  const manager = await openWorkspace();
  const { gscDb, root } = manager.layout;
  // Closing with a list of problems records them for the next start. The file itself is sound
  // here, so the refusals below rest on that record alone.
  manager.close(['row 1 missing from index']);
  const sound = readFileSync(gscDb);
  const refused = { details: { store: 'gsc', problems: ['row 1 missing from index'] } };
  // Tried twice, because a refused open must not use up the record.
  for (const _ of ['once', 'again'])
    await expect(openWorkspace({ dataDir: root })).rejects.toMatchObject(refused);
  expect(problemFromInspection(inspectStores(root))?.title).toBe('gsc.db is damaged');
  // Writes back the very same bytes. The refusal still ends, so it is bound to the file as it was
  // when the problem was recorded and not to its contents.
  writeFileSync(gscDb, sound);
  expect(problemFromInspection(inspectStores(root))).toBeNull();
  await openWorkspace({ dataDir: root });
});

test('a data directory that was moved, deleted or replaced is no longer in place', async () => {
  const manager = await openWorkspace();
  const { root } = manager.layout;
  await manager.upgradeGeneration();
  expect(manager.isInPlace()).toBe(true);
  const elsewhere = join(temporaryFolder(), 'moved');
  renameSync(root, elsewhere);
  expect(manager.isInPlace()).toBe(false);
  // Puts a new workspace at the old path. The first manager must still answer false: that the path
  // exists is not enough, it has to lead to the files this manager opened.
  await openWorkspace({ dataDir: root });
  expect(manager.isInPlace()).toBe(false);
  rmSync(root, { recursive: true });
  renameSync(elsewhere, root);
  expect(manager.isInPlace()).toBe(true);
});

/** Deletes them as a program does that clears up. */
function deleteFiles(dataDir: string, ...patterns: string[]): void {
  // Patterns are relative to the data directory, and recursive removal lets one name a whole
  // folder, such as 'generations'.
  for (const path of globSync(patterns, { cwd: dataDir })) rmSync(join(dataDir, path), { recursive: true });
}

test.each<[string, string[], string?]>([
  ['every database', ['**/*.db']],
  ['every database with its log', ['**/*.db*']],
  ['the generations', ['generations']],
  ['the control database, whose log stays', ['control.db']],
  ['the logs', ['**/*.db-{wal,shm}']],
  ['the warehouse, with an empty file in its place,', ['gsc.db'], 'gsc.db'],
])('%s deleted under a process that is then killed is there again', async (_, patterns, emptyFile) => {
  const dataDir = temporaryFolder();
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  deleteFiles(dataDir, ...patterns);
  if (emptyFile) writeFileSync(join(dataDir, emptyFile), '');
  // The child still runs, so the lock must hold even in the cases that delete service-lock.db
  // itself.
  await expect(openWorkspace({ dataDir, lockTimeoutMs: 0 })).rejects.toThrow('is already locked');
  child.kill('SIGKILL');
  await once(child, 'exit');
  // Inspecting comes before opening, to show that files which can be put back are not reported as
  // a problem.
  expect(problemFromInspection(inspectStores(dataDir))).toBeNull();
  const manager = await openWorkspace({ dataDir });
  expect(getConfig(manager.control, 'kept')).toBe('in the log');
  expect(manager.lostFiles()).toEqual([]);
  manager.close();
  // A clean close leaves nothing to recover, so the folder that serves this must be gone too.
  expect(existsSync(join(dataDir, '.open-databases'))).toBe(false);
});

test('what a killed process held of a database that was replaced is kept beside it, and not in a copy of the folder', async () => {
  const dataDir = temporaryFolder();
  (await openWorkspace({ dataDir })).close();
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  const control = join(dataDir, 'control.db');
  // Copying and renaming puts a different file at the path, while the child keeps writing to the
  // one it opened. Writing into the existing file would not separate the two.
  copyFileSync(control, `${control}.older`);
  renameSync(`${control}.older`, control);
  child.kill('SIGKILL');
  await once(child, 'exit');
  const copied = temporaryFolder();
  cpSync(dataDir, copied, { recursive: true, preserveTimestamps: true });
  // The original folder can tell which database the dead process had open and keeps its contents.
  // The copied folder has files of its own, so nothing there may be presented as a replaced
  // database.
  for (const [root, kept] of [
    [dataDir, ['in the log']],
    [copied, []],
  ] as const) {
    await openWorkspace({ dataDir: root });
    const values = copiesOfReplaced(root).map(({ path }) => {
      using db = new DatabaseSync(join(root, path), { readOnly: true });
      // Reads the setting from the kept copy itself, which proves that the log was kept along with
      // the database.
      return get<{ value: string }>(db, "SELECT value FROM service_config WHERE key = 'kept'")?.value;
    });
    expect(values).toEqual(kept);
  }
});

test.each([
  ['a link', (_: string, path: string) => path],
  ['a relative link', relative],
])('a database that lies elsewhere, with %s in its place, is not taken for lost', async (_, nameFrom) => {
  const manager = await openWorkspace();
  manager.close();
  const { gscDb, root } = manager.layout;
  const elsewhere = join(temporaryFolder(), 'gsc.db');
  renameSync(gscDb, elsewhere);
  // Both functions take the folder and the target: the first returns the absolute path unchanged,
  // while relative turns it into a path from the folder that holds the link.
  symlinkSync(nameFrom(root, elsewhere), gscDb);
  const again = await openWorkspace({ dataDir: root });
  expect(again.lostFiles()).toEqual([]);
  again.close();
  // The link must still lead to the outside file; recovery may not put another file in its place.
  expect(realpathSync(gscDb)).toBe(elsewhere);
  expect(copiesOfReplaced(root)).toEqual([]);
});

test.each<[string, (dataDir: string, older: string) => void, string[]]>([
  [
    'an older database',
    (dataDir, older) => {
      const [from, to] = [join(older, 'control.db'), join(dataDir, 'control.db')];
      const { atime, mtime } = statSync(from);
      // Without its log files, control.db looks like one whose log was lost, and that is when
      // recovery would be tempted to bring the later log back.
      deleteFiles(dataDir, 'control.db-{wal,shm}');
      // As "cp -p" does it: into the file that is there, and with its time.
      writeFileSync(to, readFileSync(from));
      // With the old time restored, a newer modification time can't give the exchange away.
      utimesSync(to, atime, mtime);
    },
    [],
  ],
  [
    'an older copy of the whole folder',
    (dataDir, older) => {
      // As "cp -a" does with files that have a second name.
      deleteFiles(dataDir, '**/*.db');
      // The databases were deleted first, so these are new files. That is why all four of the
      // killed process are expected as kept copies, while the case above overwrote the file in
      // place and left no earlier one to keep.
      cpSync(older, dataDir, { recursive: true, preserveTimestamps: true });
    },
    ['control.db', 'dfs.db', 'gsc.db', 'workspace.db'],
  ],
])('%s that is put back after a kill never meets a later log', async (_, putBack, replaced) => {
  const [dataDir, older] = [temporaryFolder(), temporaryFolder()];
  (await openWorkspace({ dataDir })).close();
  // Taken before the child stores 'kept'. The setting must therefore read as null later; any value
  // would mean that the newer log was joined with the older database.
  cpSync(dataDir, older, { recursive: true, preserveTimestamps: true });
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  child.kill('SIGKILL');
  await once(child, 'exit');
  putBack(dataDir, older);
  const manager = await openWorkspace({ dataDir });
  expect(getConfig(manager.control, 'kept')).toBeNull();
  expect(
    copiesOfReplaced(dataDir)
      .map(({ database }) => database)
      .sort(),
  ).toEqual(replaced);
});

test('a log that is deleted after a kill comes back, also if a snapshot by links was made meanwhile', async () => {
  const dataDir = temporaryFolder();
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  child.kill('SIGKILL');
  await once(child, 'exit');
  // A second name raises the file's link count and its change time, though its contents stay the
  // same. Neither may make recovery believe that the database was altered.
  linkSync(join(dataDir, 'control.db'), join(dataDir, 'snapshot'));
  deleteFiles(dataDir, 'control.db-{wal,shm}');
  expect(getConfig((await openWorkspace({ dataDir })).control, 'kept')).toBe('in the log');
});

/** Opens the workspace while another program does this, once all databases but the last are open. */
function openMeanwhile(dataDir: string, up: () => void) {
  const { steps } = WORKSPACE_SCHEMA_DEFINITION;
  const version = schemaTargetVersion(WORKSPACE_SCHEMA_DEFINITION) + 1;
  // Adds one migration step above the current target, so opening the workspace database has to run
  // it, and the callback with it. By then the control, dfs and gsc databases are already open.
  const workspace = { ...WORKSPACE_SCHEMA_DEFINITION, steps: [...steps, { version, name: 'slow', up }] };
  return openWorkspace({ dataDir, schemas: { workspace } });
}

test('a log that is deleted with its database while the next one is opened is lost, though nothing in it is', async () => {
  const dataDir = temporaryFolder();
  (await openWorkspace({ dataDir })).close();
  // The pattern has no folder part, so it takes the databases and logs at the top level and leaves
  // the one under generations alone.
  const manager = await openMeanwhile(dataDir, () => deleteFiles(dataDir, '*.db*'));
  setConfig(manager.control, 'kept', 'in the log');
  // The databases can be put back, but their logs remain lost, which is what the next check
  // expects.
  manager.putBack();
  const logs = ['control.db-wal', 'dfs.db-wal', 'gsc.db-wal'].map((name) => join(dataDir, name));
  expect(manager.lostFiles()).toEqual(expect.arrayContaining(logs));
  manager.close();
  // Read after closing and straight from control.db: what was written after the deletion has to
  // end up in the database itself.
  using control = new DatabaseSync(join(dataDir, 'control.db'), { readOnly: true });
  expect(get(control, "SELECT value FROM service_config WHERE key = 'kept'")).toEqual({
    value: 'in the log',
  });
});

test('a database that is replaced while the next one is opened is kept, as is what took its place', async () => {
  const dataDir = temporaryFolder();
  (await openWorkspace({ dataDir })).close();
  const control = join(dataDir, 'control.db');
  const others = readFileSync(control);
  const manager = await openMeanwhile(dataDir, () => {
    // Written under another name and then renamed, so that the manager keeps the old file open
    // while a different one stands at its path.
    writeFileSync(`${control}.others`, others);
    renameSync(`${control}.others`, control);
  });
  setConfig(manager.control, 'kept', 'in the copy');
  expect(manager.lostFiles()).toContain(control);
  manager.close();
  // Closing must neither write into the file that took the place nor leave a log beside it, which
  // SQLite would then try to apply to the wrong database.
  expect(readFileSync(control)).toEqual(others);
  expect(globSync('control.db-*', { cwd: dataDir })).toEqual([]);
  const [copy] = copiesOfReplaced(dataDir);
  using db = new DatabaseSync(join(dataDir, copy!.path), { readOnly: true });
  expect(get(db, "SELECT value FROM service_config WHERE key = 'kept'")).toEqual({ value: 'in the copy' });
});

test.each(['control.db', 'dfs.db', 'gsc.db', 'generations/g0001/workspace.db'])(
  'the refusal of a damaged %s that took the place of another tells how to go back to that, if it is whole',
  async (file) => {
    const manager = await openWorkspace();
    const { root } = manager.layout;
    const path = join(root, file);
    // The workspace is still open here, so closing it has to save the real database as a copy
    // beside the damaged file.
    writeFileSync(`${path}.others`, 'cut short'.repeat(1000));
    renameSync(`${path}.others`, path);
    manager.close();
    const [copy] = copiesOfReplaced(root);
    const advice = async () => {
      // Turns the rejection into a value, so that its advice can be compared with the first choice
      // the daemon's inspection offers. Both must name the same copy.
      const { next } = await openWorkspace({ dataDir: root }).catch((refusal) => refusal);
      const { choices } = problemFromInspection(inspectStores(root))!;
      return [next, choices[0]!.label].map((text) => text.includes(`kept whole, as ${copy!.path}.`));
    };
    expect(await advice()).toEqual([true, true]);
    const whole = readFileSync(join(root, copy!.path));
    // Cuts the copy down to its first 8192 bytes. A copy that is itself damaged must no longer be
    // recommended, in either place.
    truncateSync(join(root, copy!.path), 8192);
    expect(await advice()).toEqual([false, false]);
    writeFileSync(path, whole);
    await openWorkspace({ dataDir: root });
  },
);

test('a database that others have written to since is never joined with the log of a killed process', async () => {
  const dataDir = temporaryFolder();
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  child.kill('SIGKILL');
  await once(child, 'exit');
  // As a version does that knows of no links.
  for (const name of ['service-lock.db', 'control.db']) {
    // Closing the only connection writes the killed process's log into the database and removes
    // it. With the new table added, the file is no longer the one that log belonged to, so once it
    // is deleted the store must count as missing.
    const db = new DatabaseSync(join(dataDir, name));
    db.exec('CREATE TABLE later (text)');
    db.close();
  }
  deleteFiles(dataDir, 'control.db*');
  await expect(openWorkspace({ dataDir })).rejects.toMatchObject({ details: { reason: 'store_missing' } });
});

test('a damaged lock that a killed process left stays deleted once its owner has deleted it, as they are told to', async () => {
  const dataDir = temporaryFolder();
  const child = await startHolder(dataDir);
  await once(child.stdout, 'data');
  child.kill('SIGKILL');
  await once(child, 'exit');
  const lock = join(dataDir, 'service-lock.db');
  const { atime, mtime } = statSync(lock);
  // Overwrites the file in place, so any other link to it now holds the damaged bytes as well.
  // Bringing the lock back from such a link after its deletion would repeat the refusal.
  writeFileSync(lock, Buffer.alloc(4096, 1));
  // What a computer that is cut off never wrote has its time all the same.
  utimesSync(lock, atime, mtime);
  await expect(openWorkspace({ dataDir })).rejects.toThrow('service-lock.db is damaged');
  rmSync(lock);
  const manager = await openWorkspace({ dataDir });
  // Deleting the lock must not cost the other databases their recovery.
  expect(getConfig(manager.control, 'kept')).toBe('in the log');
});

test('every store that is missing is named at once, and which generations are left', async () => {
  const manager = await openWorkspace();
  await manager.upgradeGeneration();
  manager.close();
  const { layout, activeWorkspaceDbPath } = manager;
  // After the upgrade this is the file of g0002, so g0001 remains as the generation that the error
  // can offer.
  rmSync(activeWorkspaceDbPath);
  truncateSync(layout.gscDb);
  await expect(openWorkspace({ dataDir: layout.root })).rejects.toMatchObject({
    details: {
      stores: [
        { store: 'workspace', file: 'generations/g0002/workspace.db', state: 'absent' },
        { store: 'gsc', file: 'gsc.db', state: 'empty' },
      ],
      activeGenerationId: 'g0002',
      otherGenerations: ['g0001'],
    },
  });
});

test('where a service has run, the loss of all databases is no first start', async () => {
  const dataDir = temporaryFolder();
  // The key file is the sign that a service has run here. Opening must then report the databases
  // as lost and create none of them; only the lock appears.
  writeFileSync(join(dataDir, 'daemon-auth.key'), '');
  await expect(openWorkspace({ dataDir })).rejects.toMatchObject({ details: { reason: 'store_missing' } });
  expect(globSync('**/*.db', { cwd: dataDir })).toEqual(['service-lock.db']);
});

test('data that a restore moved aside is never taken for a new workspace, and is put back when known', async () => {
  // Captures the warning and keeps it out of the test output. The mock is undone when the test
  // finishes, even if it fails.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const manager = await openWorkspace();
  manager.close();
  const { root } = manager.layout;
  mkdirSync(join(root, '.restore-rollback-1'));
  for (const name of ['control.db', 'dfs.db', 'gsc.db', 'generations']) {
    renameSync(join(root, name), join(root, '.restore-rollback-1', name));
  }
  const note = expect.stringContaining('Keep .restore-rollback-1 in the data folder');
  await expect(openWorkspace({ dataDir: root })).rejects.toMatchObject({
    details: { reason: 'store_missing', foundFiles: ['.restore-rollback-1'] },
    next: note,
  });
  // One warning in all, with the same note that the error carries.
  expect(warn.mock.calls).toEqual([[note]]);

  // Without this marker, the folder moved aside is only mentioned. The marker names it as the
  // rollback of an interrupted restore, so the next open may move the data back, and the authority
  // is the old one again.
  const marker = JSON.stringify({ phase: 'swapping', rollbackDir: '.restore-rollback-1' });
  writeFileSync(join(root, '.restore-in-progress.json'), marker);
  expect((await openWorkspace({ dataDir: root })).authority).toEqual(manager.authority);
});

test('a workspace that was begun in the place of another stays whole when that closes', async () => {
  const dataDir = temporaryFolder();
  const first = await openWorkspace({ dataDir });
  // The second pattern also takes the hidden entries, among them .open-databases, so the next open
  // starts from nothing while the first manager is still open.
  deleteFiles(dataDir, '*', '.*');
  await openWorkspace({ dataDir });
  const inUse = () => globSync(['**/*.db-{wal,shm}', '.open-databases/*/*'], { cwd: dataDir }).toSorted();
  const before = inUse();
  // Makes sure there is something to compare, since two empty lists would be equal as well.
  expect(before).toHaveLength(21);
  // The first manager's paths now belong to the second workspace. Closing must not delete the logs
  // or links found there.
  first.close();
  expect(inUse()).toEqual(before);
});

test('an upgraded workspace leaves no link to the generation before, which is cleared away later', async () => {
  const manager = await openWorkspace();
  await manager.upgradeGeneration();
  // Read while the manager is still open. The paths are joined into one string, so each check
  // searches all links at once.
  const links = globSync('.open-databases/*/*', { cwd: manager.layout.root }).join();
  expect(links).toContain('g0002');
  expect(links).not.toContain('g0001');
});
