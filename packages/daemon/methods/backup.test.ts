import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { listBackupVerifications } from '#engine/storage/control/backup-verifications.ts';
import { setConfig } from '#engine/storage/control/service-config.ts';
import { STORAGE_REINITIALISED_CONFIG_PREFIX } from '#engine/storage/generations/reinitialise-missing-store.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { run } from '#engine/storage/query.ts';
import { backupDatabase } from '#engine/storage/sqlite-file.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { pretendEnv } from '#test/support/pretend.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { nightlyRecord, saveNightlyRecord } from '../backup/backup-schedule.ts';
import { nightlyBackup } from '../backup/nightly-backup.ts';
import { listUnfinishedJobs } from '../jobs/unfinished-jobs.ts';
import { keyringRefusal } from '../secrets/keyring-refusal.ts';

const passphrase = 'seven words that only the owner knows';

test('a backup is made, checked and restored, and its passphrase is stored nowhere', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace, { name: 'Tidewell Plumbing' });
  const folder = temporaryFolder();
  const outputPath = join(folder, 'today.drumel-backup');
  await expect(world.call('backup.export', { outputPath, passphrase: 'short' })).rejects.toThrow(
    '8 characters',
  );
  const inside = join(world.dataDir, 'today.drumel-backup');
  await expect(world.call('backup.export', { outputPath: inside, passphrase })).rejects.toThrow(
    'outside the data folder',
  );

  const { job, result } = await world.call('backup.export', { outputPath, passphrase });
  expect(result).toMatchObject({ archivePath: outputPath, manifest: { blobCount: 0 } });
  expect(job.result).toEqual({
    archivePath: outputPath,
    bytes: result!.bytes,
    blobCount: 0,
    createdAt: result!.createdAt,
    warnings: [],
  });
  const checked = await world.call('backup.verify', { archivePath: outputPath, passphrase });
  expect(checked.result).toMatchObject({ valid: true, contents: { sites: [{ name: 'Tidewell Plumbing' }] } });
  const first = readFileSync(outputPath);
  writeFileSync(join(folder, 'today-2.drumel-backup'), 'another one');
  const next = { outputPath, passphrase: 'another passphrase' };
  await expect(world.call('backup.export', next)).rejects.toThrow('"today-3.drumel-backup" is free');
  expect(readFileSync(outputPath).equals(first)).toBe(true);
  const wrong = await world.call('backup.verify', { archivePath: outputPath, passphrase: 'another one' });
  expect(wrong.job).toMatchObject({
    state: 'failed',
    error: { message: 'The passphrase does not open this backup.' },
  });

  const damaged = join(folder, 'damaged.drumel-backup');
  const bytes = readFileSync(outputPath);
  bytes[bytes.length - 99]! ^= 1;
  writeFileSync(damaged, bytes);
  const found = await world.call('backup.verify', { archivePath: damaged, passphrase });
  expect(found).toMatchObject({
    job: { state: 'succeeded', result: { valid: false, errors: [expect.stringContaining('damaged')] } },
    result: { manifest: null, restorable: false },
  });

  const copy = join(folder, 'copy.drumel-backup');
  copyFileSync(outputPath, copy);
  const [restored, again] = await Promise.all([
    world.call('backup.restore', { archivePath: outputPath, passphrase }),
    world.call('backup.restore', { archivePath: copy, passphrase }),
  ]);
  expect(again.result!.targetDataDir).not.toBe(restored.result!.targetDataDir);
  const { targetDataDir, activateCommand } = restored.result!;
  expect(targetDataDir.startsWith(`${world.dataDir}-restored-`)).toBe(true);
  expect(activateCommand).toBe(`drumel restore activate ${targetDataDir} --data-dir ${world.dataDir}`);
  const { control } = await openWorkspace({ dataDir: targetDataDir });
  expect(listUnfinishedJobs(control)).toEqual([]);
  const { cannotReach } = await world.call('sites.purgePlan', { siteUid });
  expect(cannotReach).toContainEqual(expect.stringContaining('A restored backup that was not switched to'));
  expect(restored.job.result).toMatchObject({ targetDataDir, valid: true, blobCountVerified: 0, errors: [] });

  expect(await world.call('backup.schedule')).toMatchObject({ stale: false });
  await world.clock.advance(1000);
  copyFileSync(damaged, outputPath);
  await world.call('backup.verify', { archivePath: outputPath, passphrase });
  expect(await world.call('backup.schedule')).toMatchObject({ stale: true, newestVerifiedAt: null });
  const twice = await Promise.all(
    ['one passphrase', 'and another'].map((passphrase) =>
      world.call('backup.export', { outputPath: join(folder, 'twice.drumel-backup'), passphrase }),
    ),
  );
  expect(twice.map(({ job }) => job.state).sort()).toEqual(['failed', 'succeeded']);
  await world.service.stop();
  for (const name of readdirSync(world.dataDir).filter((each) => /\.db(-wal)?$/.test(each))) {
    expect(readFileSync(join(world.dataDir, name)).includes(passphrase), name).toBe(false);
  }
});

test('a backup is made each night, also after one asleep, and only its own old ones are deleted', async () => {
  const world = await startWorld({ dueTasks: [nightlyBackup] });
  const { clock } = world;
  const { workspace } = world.service.context.stores;
  const { id } = startCollectionRun(workspace, { siteUid: siteIn(workspace), runKind: 'daily_free' });
  const evidence = { id, sha256: 'f'.repeat(64) };
  run(workspace.db, 'UPDATE collection_runs SET payload_blob_sha256 = :sha256 WHERE id = :id', evidence);
  const folder = join(temporaryFolder(), 'backups');
  mkdirSync(folder);
  const foreign = join(folder, 'drumel-nightly-20200101T000000Z.drumel-backup');
  writeFileSync(foreign, 'of another computer');
  expect(await world.call('backup.schedule')).toMatchObject({ stale: true, settings: { enabled: false } });
  await expect(world.call('backup.saveSchedule', { folder: world.dataDir })).rejects.toThrow(
    'outside the data folder',
  );
  // Nobody can make a folder there, which the system tells as if the folder above were missing.
  if (process.platform === 'linux') {
    await expect(world.call('backup.saveSchedule', { folder: '/proc/usb/backups' })).rejects.toThrow(
      'Nothing can be written into that folder.',
    );
  }
  await expect(world.call('backup.saveSchedule', { keep: 0 })).rejects.toMatchObject({
    details: { field: 'keep' },
  });
  const saved = await world.call('backup.saveSchedule', { enabled: true, folder, keep: 2 });
  expect(saved).toMatchObject({ blockedReason: 'No passphrase is saved.', nextRunAt: null });
  expect(await world.call('backup.saveSchedule', { passphrase })).toMatchObject({
    hasPassphrase: true,
    blockedReason: null,
    nextRunAt: expect.any(String),
  });

  const lastNight = async () => (await world.call('backup.schedule')).lastRun?.finishedAt;
  for (let night = 0; night < 3; night += 1) {
    const before = await lastNight();
    // In the second round the computer sleeps through three of them.
    if (night === 1) await clock.sleep(3 * DAY_MS);
    else await clock.advance(DAY_MS);
    await expect.poll(lastNight).not.toBe(before);
    expect((await world.call('backup.schedule')).files).toHaveLength(Math.min(2, night + 1));
  }
  const status = await world.call('backup.schedule');
  const reason = expect.stringMatching(/^1 evidence file.* already missing/);
  expect(status).toMatchObject({ stale: false, lastRun: { outcome: 'ok', reason } });
  expect(readdirSync(folder)).toHaveLength(3);
  expect(existsSync(foreign)).toBe(true);
  // Otherwise a year of nights would push a backup made by hand out of the records.
  expect(listBackupVerifications(world.service.context.stores.control)).toHaveLength(2);

  expect(
    await world.call('backup.saveSchedule', { clearPassphrase: true, passphrase: 'not this one' }),
  ).toMatchObject({
    hasPassphrase: false,
    settings: { enabled: true },
  });
  await clock.advance(9 * DAY_MS);
  expect((await world.call('triage.list', {})).items.map(({ kind }) => kind)).toContain('backup_stale');
});

test('a clock that was ahead keeps no backup from being made, nor an old one from being told', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { clock, service, call } = world;
  const now = new Date();
  clock.set('2027-06-01T09:00:00Z');
  const folder = temporaryFolder();
  await call('backup.saveSchedule', { enabled: true, folder, passphrase });
  await call('backup.export', { outputPath: join(folder, 'ahead.drumel-backup'), passphrase });
  expect(nightlyBackup.isDue(null, service.context)).toBe(false);
  expect(await call('backup.schedule')).toMatchObject({ stale: false });
  clock.set(now);
  expect(nightlyBackup.isDue(null, service.context)).toBe(true);
  expect(await call('backup.schedule')).toMatchObject({ stale: true, newestVerifiedAt: null });

  // It waits for a drive that isn't connected.
  renameSync(folder, `${folder}-away`);
  expect(nightlyBackup.isDue(null, service.context)).toBe(false);
  renameSync(`${folder}-away`, folder);
  expect(nightlyBackup.isDue(null, service.context)).toBe(true);
});

test('the nightly backup can be changed while its drive is away, and keeps to the clock of a computer that moved', async () => {
  pretendEnv({ TZ: 'Australia/Perth' });
  const { call } = await startWorld({ dueTasks: [] });
  const folder = temporaryFolder();
  const { settings } = await call('backup.saveSchedule', { enabled: true, folder, passphrase });
  expect(settings).toMatchObject({ folder, timeZone: 'Australia/Perth' });
  renameSync(folder, join(temporaryFolder(), 'away'));
  pretendEnv({ TZ: 'Australia/Sydney' });
  expect(await call('backup.saveSchedule', { enabled: true, folder, keep: 3 })).toMatchObject({
    settings: { folder, keep: 3, timeZone: 'Australia/Sydney' },
    blockedReason: expect.stringContaining('Is its drive connected?'),
  });
  expect(existsSync(folder)).toBe(false);
});

test('a night that the end of the service cuts short, or an old backup that stays, is made up for', async () => {
  const world = await startWorld({ dueTasks: [nightlyBackup] });
  const { context } = world.service;
  const folder = join(temporaryFolder(), 'backups');
  await world.call('backup.saveSchedule', { enabled: true, folder, keep: 1, passphrase });
  // A folder can't be deleted as a file.
  mkdirSync(join(folder, 'stuck'));
  const old = { fileName: 'stuck', folder, createdAt: '2026-01-01T00:00:00Z' };
  const files = [{ ...old, bytes: statSync(join(folder, 'stuck')).size }];
  saveNightlyRecord(context, { ...nightlyRecord(context), files });
  await world.clock.advance(DAY_MS);
  await expect
    .poll(() => nightlyRecord(context).lastRun)
    .toMatchObject({
      outcome: 'ok',
      pruned: 0,
    });
  const { lastRun } = nightlyRecord(context);
  expect(nightlyRecord(context).files).toMatchObject([
    { fileName: lastRun!.fileName },
    { fileName: 'stuck' },
  ]);

  const next = (await world.call('backup.schedule')).nextRunAt!;
  await world.clock.advance(Date.parse(next) + 60_000 - Date.now());
  await expect
    .poll(() => context.jobs.active().map(({ state }) => state), { interval: 5 })
    .toEqual(['running']);
  await world.service.stop();
  const { control } = await openWorkspace({ dataDir: world.dataDir });
  expect(nightlyRecord({ stores: { control } as WorkspaceManager }).lastRun).toEqual(lastRun);
});

test('a night on which the keyring was closed has its backup once that is open, and only one', async () => {
  const secrets = memorySecrets();
  let isOpen = true;
  const read = async (name: string) => {
    if (!isOpen) throw keyringRefusal('locked');
    return secrets.read(name);
  };
  const world = await startWorld({ dueTasks: [nightlyBackup], secrets: { ...secrets, read } });
  const folder = join(temporaryFolder(), 'backups');
  await world.call('backup.saveSchedule', { enabled: true, folder, passphrase });
  const lastRun = () => nightlyRecord(world.service.context).lastRun;
  isOpen = false;
  await world.clock.advance(DAY_MS);
  await expect.poll(lastRun).toMatchObject({ outcome: 'failed', reason: 'The keyring could not be read.' });
  const { scheduledFor } = lastRun()!;
  isOpen = true;
  await world.clock.advance(30 * MINUTE_MS);
  await expect.poll(lastRun).toMatchObject({ outcome: 'ok', scheduledFor });
  expect(nightlyBackup.isDue(null, world.service.context)).toBe(false);
});

test('the last backup of what a lost database held outlasts the others', async () => {
  const world = await startWorld({ dueTasks: [nightlyBackup] });
  const { context } = world.service;
  const folder = join(temporaryFolder(), 'backups');
  await world.call('backup.saveSchedule', { enabled: true, folder, keep: 1, passphrase });
  const fileOfNight = async () => {
    const before = nightlyRecord(context).lastRun?.fileName;
    await world.clock.advance(DAY_MS);
    await expect.poll(() => nightlyRecord(context).lastRun?.fileName).not.toBe(before);
    return nightlyRecord(context).lastRun!.fileName;
  };
  await fileOfNight();
  const whole = await fileOfNight();
  await world.clock.advance(MINUTE_MS);
  const reset = JSON.stringify({ at: isoUtcNow() });
  setConfig(context.stores.control, `${STORAGE_REINITIALISED_CONFIG_PREFIX}gsc`, reset);
  await fileOfNight();
  const last = await fileOfNight();
  expect(readdirSync(folder).sort()).toEqual([whole, last]);
});

test('compaction clears away what nothing needs, keeps the rest, and shrinks the files', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { layout, dfs, workspace } = world.service.context.stores;
  for (const [index, id] of ['g0100', 'g0101', 'g0102'].entries()) {
    mkdirSync(join(layout.generationsDir, id));
    const copy = join(layout.generationsDir, id, 'workspace.db');
    await backupDatabase(workspace.db, copy);
    if (id === 'g0102') writeFileSync(copy, 'no longer a database, but newer than the others');
    utimesSync(copy, 1000 + index, 1000 + index);
  }
  // What another program replaced, for the owner to go back to.
  const kept = join(layout.generationsDir, 'g0100/workspace-until-20261208T140530Z.db');
  const { id } = startCollectionRun(workspace, { siteUid: siteIn(workspace), runKind: 'daily_free' });
  const setEvidence = (sha256: string | null) =>
    run(workspace.db, 'UPDATE collection_runs SET payload_blob_sha256 = :sha256 WHERE id = :id', {
      id,
      sha256,
    });
  const [old, young, wanted] = ['a'.repeat(64), 'b'.repeat(64), 'c'.repeat(64)];
  setEvidence(wanted);
  await backupDatabase(workspace.db, kept);
  setEvidence(null);
  for (const digest of [old, young, wanted]) {
    mkdirSync(join(layout.evidenceBlobsDir, digest.slice(0, 2)), { recursive: true });
    writeFileSync(join(layout.evidenceBlobsDir, digest.slice(0, 2), digest), 'evidence');
  }
  for (const digest of [old, wanted]) {
    utimesSync(join(layout.evidenceBlobsDir, digest.slice(0, 2), digest), 1000, 1000);
  }
  dfs.db.exec(`CREATE TABLE filler AS SELECT randomblob(2000000) AS bytes; DROP TABLE filler`);
  const before = statSync(layout.dfsDb).size;

  const found = { prunedGenerations: ['g0102', 'g0100'], reclaimedBlobCount: 1, reclaimedBlobBytes: 8 };
  const plan = await world.call('maintenance.compact', { dryRun: true });
  expect(plan).toMatchObject({ ...found, tombstonesRecorded: 0, walCheckpointedDbs: [] });
  const request = ['maintenance.compact', { vacuum: true }] as const;
  const [first, second] = await Promise.all([world.call(...request), world.call(...request)]);
  expect(first).toMatchObject({ ...found, tombstonesRecorded: 3, removedBlobSha256s: [old] });
  expect(second).toEqual(first);
  expect(first.walCheckpointedDbs).toContain('dfs.db');
  expect(readdirSync(layout.generationsDir)).toEqual(['g0001', 'g0100', 'g0101']);
  expect(readdirSync(join(layout.generationsDir, 'g0100'))).toEqual([basename(kept)]);
  expect(existsSync(join(layout.evidenceBlobsDir, 'bb', young))).toBe(true);
  expect(statSync(layout.dfsDb).size).toBeLessThan(Math.max(before, 2_000_000) / 2);
});

test('whoever reads for long holds up the compaction, but not the service', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { gsc, layout } = service.context.stores;
  using reader = new DatabaseSync(layout.gscDb, { readOnly: true });
  reader.exec('BEGIN; SELECT count(*) FROM sqlite_schema');
  activateSource(gsc, 'site', 'sc-domain:northside.com.au');
  // How long it would wait for the reader, if the service's own thread did.
  gsc.db.exec('PRAGMA busy_timeout = 60000');
  const compaction = call('maintenance.compact');
  const asked = performance.now();
  await call('daemon.ping');
  expect(performance.now() - asked).toBeLessThan(30_000);
  reader.exec('COMMIT');
  expect((await compaction).walCheckpointedDbs).toHaveLength(4);
});
