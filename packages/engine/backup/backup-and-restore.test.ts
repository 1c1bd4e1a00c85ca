/*
 * Takes real workspaces in temporary folders through the whole path of a backup: export to an
 * archive, restore into a new folder, and the switch that puts that folder in the live one's
 * place. backedUp supplies a workspace and a first archive to the tests that need one; its `next`
 * options export again under another name in the same folder. The others set up folders by hand,
 * for switches cut short, restored copies and stores copied during writes. A live workspace has to
 * be closed before the switch, since an open one makes activation refuse.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setImmediate } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { planIntent } from '#test/support/spend-store.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { RESTORED_MARKER_FILENAME } from '../daemon/inspect-stores.ts';
import { createAgentProfile, listProfiles } from '../storage/control/agent-profiles.ts';
import { recordPurgeTombstone } from '../storage/control/purge-tombstones.ts';
import { noteSwitch, switchNotePath } from '../storage/generations/interrupted-switch.ts';
import { run } from '../storage/query.ts';
import { sha256File } from '../storage/sha256-file.ts';
import {
  claimIntentEntry,
  listMaterialisableEntries,
  setIntentEntryOutcome,
} from '../storage/spend/intent-entries.ts';
import { savePendingTask } from '../storage/spend/pending-tasks.ts';
import { startCollectionRun } from '../storage/workspace/collection-runs.ts';
import { activateRestoredDataDirectory } from './activate-restored.ts';
import { copyStores } from './copy-stores.ts';
import { exportWorkspace } from './export-workspace.ts';
import { findBackups } from './find-backups.ts';
import { defaultRestoreTarget, restoreBackupToNewDirectory, restoredCopies } from './restore-backup.ts';
import { listSiteTombstones, siteIdHash } from './site-tombstones.ts';
import { writeBackup } from './write-backup.ts';

const PASSPHRASE = 'seven words that only the owner knows';

/** A workspace with two sites, a token, an evidence file and one that is missing, and a backup of it. */
async function backedUp() {
  // The data folder is a child of the temporary one because the default restore target lies beside
  // it, not in it.
  const dataDir = join(temporaryFolder(), 'data');
  const workspace = await openWorkspace({ dataDir });
  const siteUid = siteIn(workspace.workspace, { name: 'Tidewell Plumbing' });
  const otherSite = siteIn(workspace.workspace, { name: 'The Bakery' });
  createAgentProfile(workspace.control, 'Laptop');
  const blob = join(dataDir, 'blob');
  writeFileSync(blob, 'what the page said');
  const digest = sha256File(blob);
  // Evidence is stored by its content: the file is hashed first, then moved to a folder named by
  // the first two digits of its digest.
  mkdirSync(join(workspace.layout.evidenceBlobsDir, digest.slice(0, 2)), { recursive: true });
  renameSync(blob, join(workspace.layout.evidenceBlobsDir, digest.slice(0, 2), digest));
  // Two runs name evidence, one with a file behind it and one without, which is why the export
  // counts 1 blob and 1 missing file.
  for (const sha256 of [digest, 'f'.repeat(64)]) {
    const { id } = startCollectionRun(workspace.workspace, { siteUid, runKind: 'daily_free' });
    run(workspace.workspace.db, 'UPDATE collection_runs SET payload_blob_sha256 = :sha256 WHERE id = :id', {
      sha256,
      id,
    });
  }
  const archivePath = join(temporaryFolder(), 'today.drumel-backup');
  const options = { archivePath, passphrase: PASSPHRASE, appVersion: '1.0.0' };
  const exported = await exportWorkspace(workspace, options);
  const next = { ...options, archivePath: join(dirname(archivePath), 'next.drumel-backup') };
  return { dataDir, workspace, siteUid, otherSite, archivePath, exported, next, digest };
}

test('a backup comes back beside the workspace, without tokens, and then takes its place', async () => {
  const { dataDir, workspace, siteUid, otherSite, archivePath, exported, digest } = await backedUp();
  expect(exported).toMatchObject({ valid: true, restorable: true, manifest: { blobCount: 1 } });
  expect(exported.warnings).toEqual([expect.stringContaining('1 evidence file(s) were already missing')]);
  expect(readdirSync(join(dataDir, '.backup-copies'))).toEqual([]);
  // A link to itself, which can't be looked at, hides none of the files beside it.
  symlinkSync('loop.drumel-backup', join(dirname(archivePath), 'loop.drumel-backup'));
  expect(await findBackups({ dataDir })).toMatchObject([
    { path: archivePath, formatVersion: 2, verified: true },
  ]);

  // Recorded after the export, so the archive still holds a site that the live workspace counts as
  // removed. What ties the record to the site is the hash of its uid, as 'gone' isn't its id.
  recordPurgeTombstone(workspace.control, {
    workspaceId: workspace.authority.workspace_id,
    targetKind: 'site',
    targetId: 'gone',
    identitySha256: siteIdHash(siteUid),
    purgedAt: '2026-12-09T00:00:00Z',
  });
  // Months count from 0 in Date, so 11 is December, and 14:05:30 local time becomes the ending
  // 140530.
  const targetDir = defaultRestoreTarget(dataDir, new Date(2026, 11, 8, 14, 5, 30));
  expect(targetDir).toBe(`${dataDir}-restored-2026-12-08-140530`);
  const restored = await restoreBackupToNewDirectory({
    archivePath,
    passphrase: PASSPHRASE,
    targetDir,
    liveDataDir: dataDir,
  });
  expect(restored).toMatchObject({
    revokedAgentTokens: 1,
    purgedSites: [{ siteUid, name: 'Tidewell Plumbing' }],
  });
  const warnings = restored.verification.warnings.join();
  for (const told of ['this backup holds it again', 'their links end', 'need their passphrase']) {
    expect(warnings).toContain(told);
  }
  expect(readFileSync(join(targetDir, 'evidence_blobs', digest.slice(0, 2), digest), 'utf8')).toBe(
    'what the page said',
  );

  // The live workspace is still open here, and lockTimeoutMs: 0 makes the refusal come without
  // waiting for it to close.
  await expect(
    activateRestoredDataDirectory({ restoredDir: targetDir, liveDataDir: dataDir, lockTimeoutMs: 0 }),
  ).rejects.toMatchObject({ details: { reason: 'daemon_running' } });
  // Removed between the restore and the switch.
  recordPurgeTombstone(workspace.control, {
    workspaceId: workspace.authority.workspace_id,
    targetKind: 'site',
    targetId: 'later',
    identitySha256: siteIdHash(otherSite),
    purgedAt: '2026-12-10T00:00:00Z',
  });
  workspace.close();
  const link = join(temporaryFolder(), 'link');
  // The link's target is relative, so it holds only from the link's own folder. Activation has to
  // follow it and move the real folder, which is why targetDir is gone afterwards.
  symlinkSync(relative(dirname(link), targetDir), link, 'dir');
  const { previousDataDir, purgedSites } = await activateRestoredDataDirectory({
    restoredDir: link,
    liveDataDir: dataDir,
  });
  expect([existsSync(targetDir), existsSync(previousDataDir!)]).toEqual([false, true]);
  // The Bakery was purged after the restore, so activation has to read the live tombstones again
  // and can't rely on what the restore found.
  expect(purgedSites).toMatchObject([{ name: 'Tidewell Plumbing' }, { name: 'The Bakery' }]);
  const live = await openWorkspace({ dataDir });
  expect(listSiteTombstones(live.control)).toHaveLength(2);
  expect(listProfiles(live.control)).toMatchObject([{ name: 'Laptop', revoked_at: expect.any(String) }]);
  expect(live.authority.workspace_id).toBe(exported.manifest.workspaceId);
});

test('a restored folder that the data folder’s name leads to is in use, and no copy to be deleted', () => {
  const parent = temporaryFolder();
  const dataDir = join(parent, 'data');
  for (const name of ['in-use', 'left']) {
    mkdirSync(join(parent, name));
    writeFileSync(join(parent, name, RESTORED_MARKER_FILENAME), '{}');
  }
  // Both folders bear the marker of a restore; only the link tells that one of them is the live
  // data folder, reached by another name.
  symlinkSync(join(parent, 'in-use'), dataDir, 'dir');
  expect(restoredCopies(dataDir)).toEqual([join(parent, 'left')]);
});

test('a backup is all that a new computer needs', async () => {
  const { archivePath, workspace } = await backedUp();
  const home = temporaryFolder();
  const restoredDir = join(home, 'back');
  // Neither the live folder nor its parent `share` exists yet, so there is nothing to set aside
  // and previousDataDir is null.
  const liveDataDir = join(home, 'share', 'drumel');
  await restoreBackupToNewDirectory({
    archivePath,
    passphrase: PASSPHRASE,
    targetDir: restoredDir,
    liveDataDir,
  });
  expect(await activateRestoredDataDirectory({ restoredDir, liveDataDir })).toEqual({
    activeDataDir: liveDataDir,
    previousDataDir: null,
    purgedSites: [],
  });
  const { authority } = await openWorkspace({ dataDir: liveDataDir });
  expect(authority.workspace_id).toBe(workspace.authority.workspace_id);
});

test('a workspace that names evidence by the ten thousands is backed up too', async () => {
  const { workspace, siteUid, next } = await backedUp();
  // The 20,000 rows each name a random digest with no file. With the one that backedUp left
  // missing, that makes 20,001; the digest whose file exists isn't among them.
  run(
    workspace.workspace.db,
    `INSERT INTO collection_runs (site_uid, run_kind, started_at, status, payload_blob_sha256)
     WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 20000)
     SELECT :siteUid, 'daily_free', '2026-12-08T00:00:00Z', 'ok', lower(hex(randomblob(32))) FROM number`,
    { siteUid },
  );
  expect((await exportWorkspace(workspace, next)).manifest.missingBlobs).toHaveLength(20_001);
});

test('a backup comes to its end while searches are being saved without a pause', async () => {
  const { workspace, next } = await backedUp();
  const { gsc } = workspace;
  const add = (queries: number) =>
    run(
      gsc.db,
      `INSERT INTO gsc_queries (query_text)
       WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < :queries)
       SELECT hex(randomblob(100)) FROM number`,
      { queries },
    );
  add(50_000);
  // Calls add(1) about once a millisecond while the export awaits, so the store keeps changing
  // under the copy.
  const writing = setInterval(add, 1, 1);
  onTestFinished(() => clearInterval(writing));
  const { contents } = await exportWorkspace(workspace, next);
  // How many of the added rows get in depends on timing, so just the 50,000 from before the export
  // can be counted on.
  expect(contents!.rowCounts['gsc.db']!.gsc_queries).toBeGreaterThanOrEqual(50_000);
});

test('a failed export leaves nothing behind, and one that comes late no earlier backup replaced', async () => {
  const { workspace, archivePath, next, dataDir } = await backedUp();
  const before = sha256File(archivePath);
  const backup = {
    ...next,
    dataDir,
    workspaceId: workspace.authority.workspace_id,
    activeGenerationId: workspace.authority.active_generation_id,
    createdAt: '2026-12-08T00:00:00Z',
  };
  // Three failures are tried: a signal aborted beforehand, a disk with 10 bytes free, and a path
  // that is taken. The checks below then look in both places where something could be left, the
  // archive's folder and .backup-copies.
  await expect(writeBackup({ ...backup, signal: AbortSignal.abort() })).rejects.toThrow();
  await expect(writeBackup({ ...backup, freeBytes: () => 10 })).rejects.toMatchObject({
    details: { reason: 'disk_full' },
  });
  await expect(writeBackup({ ...backup, archivePath })).rejects.toMatchObject({
    details: { reason: 'file_exists' },
  });
  expect(sha256File(archivePath)).toBe(before);
  expect(readdirSync(join(archivePath, '..'))).toEqual(['today.drumel-backup']);
  expect(readdirSync(join(dataDir, '.backup-copies'))).toEqual([]);
});

test('a restore goes only where nothing is, and leaves nothing when it fails', async () => {
  const { dataDir, archivePath } = await backedUp();
  const restore = (targetDir: string, more = {}) =>
    restoreBackupToNewDirectory({
      archivePath,
      passphrase: PASSPHRASE,
      targetDir,
      liveDataDir: dataDir,
      ...more,
    });
  const link = join(temporaryFolder(), 'link');
  symlinkSync(dataDir, link, 'junction');
  // '..new' begins with two dots but is an ordinary child of the data folder, though its relative
  // path looks like a step outside. The second path reaches the live folder through a link, which
  // shows only once the link is resolved.
  for (const inside of [join(dataDir, '..new'), join(link, 'new')]) {
    await expect(restore(inside)).rejects.toMatchObject({ details: { reason: 'restore_target_is_live' } });
  }
  const full = temporaryFolder();
  writeFileSync(join(full, 'mine'), '');
  await expect(restore(full)).rejects.toMatchObject({ details: { reason: 'restore_target_not_empty' } });
  const empty = temporaryFolder();
  await expect(restore(empty, { freeBytes: () => 1 })).rejects.toMatchObject({
    details: { reason: 'disk_full' },
  });
  await expect(restore(empty, { passphrase: 'wrong' })).rejects.toMatchObject({
    details: { reason: 'wrong_passphrase' },
  });
  // A folder that was there before stays, but empty; below, one that the restore made itself is
  // removed again.
  expect(readdirSync(empty)).toEqual([]);
  const made = join(empty, 'made here');
  await expect(restore(made, { passphrase: 'wrong' })).rejects.toThrow();
  expect(existsSync(made)).toBe(false);
  // Both start before either has finished, and exactly one may win. Which one isn't fixed, so the
  // statuses are sorted before they are compared.
  const both = await Promise.allSettled([restore(made), restore(made)]);
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(existsSync(join(made, 'control.db'))).toBe(true);
  // The path is quoted because of the space in 'made here'; the data folder needs no quotes and
  // gets none.
  expect(both.find(({ status }) => status === 'fulfilled')).toMatchObject({
    value: { activateCommand: `drumel restore activate '${made}' --data-dir ${dataDir}` },
  });
});

test.each([
  ['before the restored folder had its name', true],
  ['with nothing but the old folder left', false],
])('a start after a switch that was cut short %s finds a workspace', async (_, hasRestored) => {
  const root = temporaryFolder();
  const dataDir = join(root, 'data');
  const previousDir = join(root, 'previous');
  const restoredDir = join(root, 'restored');
  let expected = '';
  // The last folder opened sets `expected`: the restored one where it exists, and the previous one
  // otherwise.
  for (const dir of hasRestored ? [previousDir, restoredDir] : [previousDir]) {
    const workspace = await openWorkspace({ dataDir: dir });
    expected = workspace.authority.workspace_id;
    workspace.close();
  }
  // Nothing stands at dataDir here; the note is what tells the start which folder belongs there.
  // Once used it is gone, as the last check shows.
  noteSwitch(dataDir, { restoredDir, previousDir });
  expect((await openWorkspace({ dataDir })).authority.workspace_id).toBe(expected);
  expect(existsSync(switchNotePath(dataDir))).toBe(false);
});

test('a backup holds its stores as they were at one moment, however long they take to copy', async () => {
  const { layout, workspace, dfs, gsc, authority } = await openWorkspace();
  const filler = 'INSERT INTO gsc_queries (query_text) VALUES (:query)';
  // Puts some 1.4 million characters into gsc, to draw out the copying while the loop below writes
  // to the other stores.
  for (let count = 0; count < 500; count += 1) run(gsc.db, filler, { query: `${count}`.repeat(1000) });
  const folder = temporaryFolder();
  const copied = copyStores(layout, authority.active_generation_id, folder);
  let isOver = false;
  void copied.then(() => {
    isOver = true;
  });
  // A result is stored in one, then ticked off in the other.
  for (let count = 0; !isOver; count += 1) {
    // No await stands between the two writes, so at each pause of the loop both stores hold
    // equally many. Copies taken at two different moments could differ in number.
    siteIn(workspace, { slug: `result-${count}` });
    planIntent(dfs, `result-${count}`);
    // Gives the copy its turn on the event loop; without this the loop would never see isOver
    // change.
    await setImmediate();
  }
  const countIn = (file: string, table: string) => {
    using db = new DatabaseSync(join(folder, file), { readOnly: true });
    return db.prepare(`SELECT count(*) AS count FROM ${table}`).get()!.count;
  };
  const generation = `generations/${authority.active_generation_id}/workspace.db`;
  expect(countIn('dfs.db', 'dfs_dispatch_intents')).toBe(countIn(generation, 'sites'));
});

test('a restored workspace stores again what was bought in the hours before its backup', async () => {
  const { workspace, next } = await backedUp();
  const { dfs } = workspace;
  planIntent(dfs, 'intent', { cacheKeys: ['came', 'lost'] });
  const task = { namespace: 'serp_organic', endpointPost: '', endpointGet: '', paramsJson: '{}' };
  const micros = { receiptTtlDays: 3, estimatedMicros: 600, ttlDays: 1 };
  // The task for 'came' is completed and the one for 'lost' expired. Both entries are submitted
  // and claimed before the export, yet after the restore 'came' has to be listed for storing
  // again, and 'lost' must not be.
  for (const [index, status] of (['completed', 'expired'] as const).entries()) {
    const cacheKey = ['came', 'lost'][index]!;
    savePendingTask(dfs, { ...task, ...micros, cacheKey, taskId: cacheKey, status });
    setIntentEntryOutcome(dfs, 'intent', index, 'submitted');
    claimIntentEntry(dfs, 'intent', index);
  }
  const { archivePath } = await exportWorkspace(workspace, next);
  const targetDir = join(temporaryFolder(), 'restored');
  await restoreBackupToNewDirectory({ archivePath, passphrase: PASSPHRASE, targetDir });
  const restored = await openWorkspace({ dataDir: targetDir });
  expect(listMaterialisableEntries(restored.dfs)).toMatchObject([{ cache_key: 'came' }]);
});
