/*
 * Tests the service lock against real files and, where it matters, a real second process. A helper
 * starts that process, which claims the lock and stays alive until it is killed. The tests cover
 * exclusion, release, waiting, and the refusal of files that are foreign or damaged. Each takes
 * its own lock path, so they share no lock.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { get, pragma } from './query.ts';
import { acquireServiceLock, serviceLockHolder } from './service-lock.ts';
import { APPLICATION_IDS, openDatabase } from './sqlite-file.ts';

function lockFile(): string {
  return join(temporaryFolder(), 'service-lock.db');
}

/** Another process that has taken the lock, and keeps it although it keeps nothing that refers to it. */
async function otherHolder(file: string, meanwhile = 'gc()') {
  // The claim's result is thrown away on purpose: with gc() run every 10 ms, the lock survives
  // only if the module itself holds on to it. 'held' comes 100 ms later, so the repeated work has
  // had time to run before the test goes on.
  const script = `
    import { DatabaseLinks } from '#engine/storage/database-links.ts';
    import { acquireServiceLock } from '#engine/storage/service-lock.ts';
    const file = ${JSON.stringify(file)};
    await acquireServiceLock(file, 'inst_other');
    const links = new DatabaseLinks(${JSON.stringify(dirname(file))});
    setInterval(() => { ${meanwhile} }, 10);
    setTimeout(() => console.log('held'), 100);`;
  // gc() exists in the child only with --expose-gc, and inherited stderr shows its errors in the
  // test output.
  const child = spawn(process.execPath, ['--expose-gc', '--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The interval would keep the child running for ever, so it is killed even when the test fails.
  onTestFinished(() => {
    child.kill('SIGKILL');
  });
  // The first output means the lock is taken; trying earlier could win the race against the child.
  await once(child.stdout, 'data');
  return child;
}

test('a claim makes a private file that names its holder', async () => {
  const file = lockFile();
  const lock = (await acquireServiceLock(file, 'inst_one'))!;
  // The mask drops the file type bits, so 0o100600 compares as 0o600.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(pragma(lock.db, 'application_id')).toBe(APPLICATION_IDS.lock);
  expect(get(lock.db, 'SELECT id, instance_id, pid FROM lock_holder')).toEqual({
    id: 1,
    instance_id: 'inst_one',
    pid: process.pid,
  });
  lock.release();
  // A second release must do nothing rather than throw.
  lock.release();
});

test('while another process holds the lock nobody else gets it, and its death frees it at once', async () => {
  const file = lockFile();
  // No lock file exists yet, which counts as no holder.
  expect(serviceLockHolder(file)).toBeNull();
  const child = await otherHolder(file);
  expect(await acquireServiceLock(file, 'inst_two', 0)).toBeNull();
  expect(serviceLockHolder(file)).toMatchObject({ pid: child.pid });
  child.kill('SIGKILL');
  // kill() only sends the signal; the system frees the lock when the process has ended.
  await once(child, 'exit');
  expect(serviceLockHolder(file)).toBeNull();
  const lock = (await acquireServiceLock(file, 'inst_two', 0))!;
  expect(get(lock.db, 'SELECT instance_id FROM lock_holder')).toEqual({ instance_id: 'inst_two' });
  lock.release();
});

test('a service that is just linking its files keeps its lock from whoever tries for it', async () => {
  const file = lockFile();
  // On POSIX a process loses its record locks on a file once it closes any descriptor for it, so
  // handling the held file could free the lock unnoticed.
  await otherHolder(
    file,
    'for (let times = 0; times < 200; times++) { links.forget(file); links.keep([file]); }',
  );
  const { ino } = statSync(file);
  // One try could miss a brief gap between forget and keep, so it takes many.
  for (let tries = 0; tries < 300; tries++) expect(await acquireServiceLock(file, 'inst_two', 0)).toBeNull();
  // The same inode shows that no try put a new file in place of the held one.
  expect(statSync(file).ino).toBe(ino);
});

test('a waiting claim succeeds once the lock is released, or ends after its time', async () => {
  const file = lockFile();
  const first = (await acquireServiceLock(file, 'inst_one'))!;
  expect(await acquireServiceLock(file, 'inst_two', 300)).toBeNull();
  // Not awaited, so that the claim meets a held lock before the release below.
  const waiting = acquireServiceLock(file, 'inst_two');
  first.release();
  const second = (await waiting)!;
  // The release follows at once, so this wait is the pause before the claim tries again.
  expect(second.waitedMs).toBeGreaterThan(200);
  expect(get(second.db, 'SELECT instance_id FROM lock_holder')).toEqual({ instance_id: 'inst_two' });
  second.release();
});

test('a file of another role is refused at once and not changed', async () => {
  const file = lockFile();
  openDatabase(file, { applicationId: APPLICATION_IDS.control, create: true }).close();
  const before = readFileSync(file);
  await expect(acquireServiceLock(file, 'inst_one')).rejects.toMatchObject({
    message: 'Lock database application_id does not match expected role.',
    details: { expected: APPLICATION_IDS.lock, actual: APPLICATION_IDS.control },
    next: expect.stringContaining('Keep it'),
  });
  expect(readFileSync(file).equals(before)).toBe(true);
});

// Each case changes a sound lock file its own way. The second overwrites 14 bytes at 4096, where
// page two begins at SQLite's default page size. The third swaps one letter through latin1, which
// maps each byte to one character, so no offset moves.
test.each([
  ['no database', () => Buffer.from('no database at all'.repeat(100))],
  ['a damaged page', (sound: Buffer) => Buffer.from(sound).fill(0xff, 4096, 4110)],
  [
    'a damaged table',
    (sound: Buffer) => Buffer.from(sound.toString('latin1').replace('pid', 'qid'), 'latin1'),
  ],
])('a lock file that is %s is named, with what to do, and stays as it is', async (_, damage) => {
  const file = lockFile();
  (await acquireServiceLock(file, 'inst_one'))!.release();
  const damaged = damage(readFileSync(file));
  writeFileSync(file, damaged);
  await expect(acquireServiceLock(file, 'inst_two')).rejects.toMatchObject({
    message: 'service-lock.db is damaged, so nobody can tell whether the workspace is in use.',
    next: expect.stringContaining(`then delete ${file}`),
  });
  // A refused claim must leave the damaged bytes for the owner to inspect.
  expect(readFileSync(file).equals(damaged)).toBe(true);
});
