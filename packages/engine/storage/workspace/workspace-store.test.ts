/*
 * Opens, creates and refuses workspace database files on disk, checking either the state of the
 * store or the error thrown. Most cases start from a file that `generationFile` has finished and
 * closed, then open it again with other options. `edit` opens it without an identity, so its
 * change is made with no id checked or filled in.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { workspaceStore } from '#test/support/workspace-store.ts';
import { run } from '../query.ts';
import { WORKSPACE_SCHEMA_DEFINITION } from '../schema/workspace-schema.ts';
import { initialiseWorkspaceDb, WORKSPACE_SCHEMA_VERSION, WorkspaceStore } from './workspace-store.ts';

const identity = { workspaceId: 'w1', generationId: 'g0001' };

function generationFile(): string {
  const file = join(temporaryFolder(), 'workspace.db');
  initialiseWorkspaceDb(file, identity.workspaceId, identity.generationId);
  return file;
}

/** Changes a file between two openings. */
function edit(file: string, sql: string): void {
  const store = new WorkspaceStore(file);
  run(store.db, sql);
  store.close();
}

test('a new generation holds the whole schema and its identity, and is never made twice', () => {
  const file = generationFile();
  const store = new WorkspaceStore(file, { ...identity, create: false });
  expect(store.getSchemaVersion()).toBe(WORKSPACE_SCHEMA_VERSION);
  expect(store.migration).toMatchObject({ created: false, changed: false });
  store.close();
  // Other ids are given on purpose: the next line opens the file read-only under the first
  // identity, which would throw if the refused call had overwritten it.
  expect(() => initialiseWorkspaceDb(file, 'w2', 'g0002')).toThrow('already holds a database');
  new WorkspaceStore(file, { ...identity, readOnly: true }).close();
});

test('an absent file is made only on request', () => {
  const file = join(temporaryFolder(), 'workspace.db');
  expect(() => new WorkspaceStore(file, { ...identity, create: false })).toThrow(
    expect.objectContaining({ details: expect.objectContaining({ reason: 'store_missing' }) }),
  );
  // A refused opening leaves no empty file behind that a later one could take for a database.
  expect(existsSync(file)).toBe(false);
  const store = new WorkspaceStore(file, identity);
  expect(store.migration?.created).toBe(true);
  store.close();
});

test('a file of another workspace is refused, and a missing identity completed but never corrected', () => {
  const file = generationFile();
  // One differing id is enough to refuse, and the details carry both pairs, the matching one too.
  expect(() => new WorkspaceStore(file, { ...identity, workspaceId: 'w2' })).toThrow(
    expect.objectContaining({
      code: 'storage_unavailable',
      details: {
        expectedWorkspaceId: 'w2',
        actualWorkspaceId: 'w1',
        expectedGenerationId: 'g0001',
        actualGenerationId: 'g0001',
      },
    }),
  );
  // SQLite removes the `-wal` file when the last connection closes, so its absence shows that the
  // constructor closed the database before it threw.
  expect(existsSync(`${file}-wal`), 'a connection stayed open').toBe(false);
  edit(file, `DELETE FROM workspace_meta WHERE key = 'workspace.generation_id'`);
  // A read-only opening can't fill in the missing id, so it compares null with g0001 and throws.
  expect(() => new WorkspaceStore(file, { ...identity, readOnly: true })).toThrow('identity does not match');
  // Completion adds only what is missing: w1 stays, so the check against w2 still fails.
  expect(() => new WorkspaceStore(file, { ...identity, workspaceId: 'w2' })).toThrow(
    'identity does not match',
  );
  // With one id alone there is no identity to check, so even w2 opens the file.
  new WorkspaceStore(file, { workspaceId: 'w2' }).close();
  new WorkspaceStore(file, identity).close();
  new WorkspaceStore(file, { ...identity, readOnly: true }).close();
});

test('an older file is never upgraded in place', () => {
  const file = generationFile();
  // One more step that does nothing makes the file just written count as a version behind.
  const schema = {
    ...WORKSPACE_SCHEMA_DEFINITION,
    steps: [
      ...WORKSPACE_SCHEMA_DEFINITION.steps,
      { version: WORKSPACE_SCHEMA_VERSION + 1, name: 'next', up: () => {} },
    ],
  };
  const refusal = expect.objectContaining({
    details: expect.objectContaining({ reason: 'migration_required' }),
  });
  // The constructor sets `migrateExisting` to false after the caller's options, so asking for it
  // here changes nothing.
  expect(() => new WorkspaceStore(file, { schema, migrateExisting: true })).toThrow(refusal);
  expect(() => initialiseWorkspaceDb(file, 'w1', 'g0002', schema)).toThrow(refusal);
  new WorkspaceStore(file, identity).close();
});

test('an entry holds the last value written', () => {
  const store = workspaceStore();
  expect(store.getMeta('colour')).toBeNull();
  store.setMeta('colour', 'red');
  store.setMeta('colour', 'blue');
  expect(store.getMeta('colour')).toBe('blue');
});
