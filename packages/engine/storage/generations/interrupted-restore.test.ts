import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { filesOf } from '#test/support/files-of.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { RESTORE_MARKER_FILENAME, reconcileInterruptedRestore } from './interrupted-restore.ts';

/** A data directory holding the given files, each with its own text. */
function dataDirWith(files: Record<string, string>): string {
  const root = temporaryFolder();
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  return root;
}

const LIVE = { 'control.db': 'live', 'generations/g0001/workspace.db': 'live' };
const ASIDE = { '.restore-rollback-1/control.db': 'aside' };

test('a swap that stopped half-way is taken back, whatever path its marker gives, and only once', async () => {
  const root = dataDirWith({
    'control.db': 'new',
    'control.db-wal': 'new',
    'gsc.db': 'live',
    'generations/g0007/workspace.db': 'new',
    '.restore-staging/dfs.db': 'new',
    '.restore-rollback-1/control.db': 'live',
    '.restore-rollback-1/generations/g0001/workspace.db': 'live',
    '.restore-rollback-0/dfs.db': 'older',
    [RESTORE_MARKER_FILENAME]: JSON.stringify({
      phase: 'swapping',
      rollbackDir: '/else/.restore-rollback-1',
    }),
  });
  expect(await reconcileInterruptedRestore(root)).toEqual({
    recovered: true,
    action: 'rolled_back',
    cleanedPaths: ['.restore-rollback-1', '.restore-staging', '.restore-in-progress.json'],
    restoredFiles: ['control.db', 'generations'],
  });
  expect(filesOf(root)).toEqual({ ...LIVE, 'gsc.db': 'live', '.restore-rollback-0/dfs.db': 'older' });
  expect(await reconcileInterruptedRestore(root)).toMatchObject({ recovered: false, action: 'none' });
});

test.each([
  ['a restore that had moved nothing aside', '{"phase":"verified"}'],
  ['a marker that names live data', '{"phase":"swapping","rollbackDir":"generations"}'],
  ['a marker that names the parent folder', '{"phase":"swapping","rollbackDir":".."}'],
  ['a marker that names a missing folder', '{"phase":"swapping","rollbackDir":".restore-rollback-2"}'],
  ['a damaged marker', '{"phase":"swap'],
])('%s costs neither live data nor what an earlier restore moved aside', async (_, marker) => {
  const root = dataDirWith({
    ...LIVE,
    ...ASIDE,
    '.restore-staging/dfs.db': 'new',
    [RESTORE_MARKER_FILENAME]: marker,
  });
  expect(await reconcileInterruptedRestore(root)).toMatchObject({
    action: 'cleaned_staging',
    restoredFiles: [],
  });
  expect(filesOf(root)).toEqual({ ...LIVE, ...ASIDE });
});
