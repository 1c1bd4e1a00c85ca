/*
 * Checks both sides of starting a lost store again: absent or empty stores come back and the
 * workspace opens, while a store in use, one with data, the control database and an unfinished
 * first start are refused. Each case begins with a real workspace and changes its files or
 * settings only after closing it, except where the held lock is the point.
 */
import { readFileSync, rmSync, truncateSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { getConfig, setConfig } from '../control/service-config.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import { schemaTargetVersion } from '../schema-definition.ts';
import { type ReplaceableStore, reinitialiseMissingStore } from './reinitialise-missing-store.ts';

test('lost stores are started again empty, and the workspace opens again', async () => {
  const manager = await openWorkspace();
  manager.close();
  const { layout, activeWorkspaceDbPath } = manager;
  const dataDir = layout.root;
  rmSync(layout.dfsDb);
  // Cutting the file to zero bytes leaves it in place, which covers the other form of loss: an
  // empty store is accepted just like a deleted one.
  truncateSync(layout.gscDb);
  rmSync(activeWorkspaceDbPath);
  const done = [];
  for (const store of ['dfs', 'gsc', 'workspace'] as const) {
    done.push(await reinitialiseMissingStore({ store, dataDir }));
  }
  expect(done).toMatchObject([
    { store: 'dfs', file: 'dfs.db', generationId: null, schemaVersion: 3 },
    { store: 'gsc', file: 'gsc.db', generationId: null, schemaVersion: 2 },
    {
      store: 'workspace',
      file: 'generations/g0001/workspace.db',
      generationId: 'g0001',
      schemaVersion: schemaTargetVersion(WORKSPACE_SCHEMA_DEFINITION),
    },
  ]);
  const { control } = await openWorkspace({ dataDir });
  for (const { store, file, generationId, reinitialisedAt: at } of done) {
    const record = getConfig(control, `storage.reinitialised.${store}`);
    expect(JSON.parse(record!)).toEqual({ at, file, generationId });
  }
});

test('a store that holds data, the control database and an unfinished first start are left alone', async () => {
  const manager = await openWorkspace();
  const { dfsDb, root: dataDir } = manager.layout;
  // The manager is still open and holds the lock, so with no waiting time the call fails at once.
  await expect(reinitialiseMissingStore({ store: 'dfs', dataDir, lockTimeoutMs: 0 })).rejects.toMatchObject({
    next: 'Stop the running daemon before reinitialising a store.',
  });
  manager.close();
  const before = readFileSync(dfsDb);
  for (const [store, message] of [
    ['dfs', 'dfs.db still exists and holds data'],
    ['workspace', 'generations/g0001/workspace.db still exists and holds data'],
    ['control', 'control.db holds the workspace identity'],
    ['lock', 'Unknown store "lock". Expected dfs, gsc or workspace.'],
  ]) {
    // The cast lets the names 'control' and 'lock' through, which the type forbids but the check
    // at run time must still refuse.
    const reinitialising = reinitialiseMissingStore({ store: store as ReplaceableStore, dataDir });
    await expect(reinitialising).rejects.toThrow(message);
  }
  expect(readFileSync(dfsDb).equals(before)).toBe(true);

  const reopened = await openWorkspace({ dataDir });
  // Imitates a first start that was cut short. The store is deleted as well, so the refusal can't
  // come from data that is still there.
  setConfig(reopened.control, 'storage.bootstrap', 'pending');
  reopened.close();
  rmSync(dfsDb);
  await expect(reinitialiseMissingStore({ store: 'dfs', dataDir })).rejects.toThrow(
    'This workspace has not finished its first start',
  );
});
