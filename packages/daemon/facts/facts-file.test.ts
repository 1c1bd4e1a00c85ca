import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { FactsFile } from './facts-file.ts';

test.runIf(process.platform === 'linux')('a link in the place of its folder leads the file nowhere', () => {
  const [repository, elsewhere] = [temporaryFolder(), temporaryFolder()];
  const [app, moved] = ['app', 'moved'].map((name) => join(repository, name)) as [string, string];
  mkdirSync(app);
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { repo_path: repository, app_subdir: 'app' });
  using file = new FactsFile(getSite(workspace, siteUid)!);
  renameSync(app, moved);
  symlinkSync(elsewhere, app);
  file.write(new Map([['phone', '08 9335 1234']]));
  expect(readdirSync(elsewhere)).toEqual([]);
  expect(JSON.parse(readFileSync(join(moved, 'site-facts.json'), 'utf8')).phone).toBe('08 9335 1234');
  expect(file.facts()?.get('phone')).toBe('08 9335 1234');
});

test('thousands of lists in each other stay as short as they are', () => {
  const folder = temporaryFolder();
  const path = join(folder, 'site-facts.json');
  const workspace = workspaceStore();
  using file = new FactsFile(getSite(workspace, siteIn(workspace, { repo_path: folder }))!);
  writeFileSync(path, `{"a":${'['.repeat(3_000)}${'1,'.repeat(10_000)}1${']'.repeat(3_000)}}`);
  file.write(new Map([['phone', '08 9335 1234']]));
  expect(readFileSync(path, 'utf8').length).toBeLessThan(30_000);
});
