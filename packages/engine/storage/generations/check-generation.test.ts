import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { initialiseWorkspaceDb, WORKSPACE_SCHEMA_VERSION } from '../workspace/workspace-store.ts';
import { verifyGenerationFile } from './check-generation.ts';

function generationFile(): string {
  const file = join(temporaryFolder(), 'workspace.db');
  initialiseWorkspaceDb(file, 'w1', 'g0001');
  return file;
}

test('a generation is accepted as the one it is, at any schema up to the one asked for', () => {
  const file = generationFile();
  expect(verifyGenerationFile(file, 'w1', 'g0001')).toBe(WORKSPACE_SCHEMA_VERSION);
  expect(() => verifyGenerationFile(file, 'w1', 'g0001', WORKSPACE_SCHEMA_VERSION - 1)).toThrow(
    `Generation schema version ${WORKSPACE_SCHEMA_VERSION} is unsupported.`,
  );
  expect(() => verifyGenerationFile(`${file}.gone`, 'w1', 'g0001')).toThrow(
    'Generation database file is missing.',
  );
  writeFileSync(file, 'no database at all'.repeat(100));
  expect(() => verifyGenerationFile(file, 'w1', 'g0001')).toThrow(
    'generations/g0001/workspace.db could not be read as an SQLite database',
  );
});

test.each([
  [`UPDATE workspace_meta SET value = 'g0002' WHERE value = 'g0001'`, 'identity does not match'],
  [`DELETE FROM workspace_meta WHERE value = 'w1'`, 'identity does not match'],
  [`INSERT INTO site_service_terms VALUES ('nobody', 0, 'drains')`, 'failed PRAGMA foreign_key_check.'],
  ['DROP TABLE schema_version; PRAGMA user_version = 0', 'Generation schema version 0 is unsupported.'],
])('after %s it is refused and left as it is', (sql, message) => {
  const file = generationFile();
  const db = new DatabaseSync(file, { enableForeignKeyConstraints: false });
  db.exec(sql);
  db.close();
  const before = readFileSync(file);
  expect(() => verifyGenerationFile(file, 'w1', 'g0001')).toThrow(message);
  expect(readFileSync(file).equals(before)).toBe(true);
});
