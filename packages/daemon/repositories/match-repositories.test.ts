import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { matchRepositories } from './match-repositories.ts';

function write(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}

test('a repository is found by the domain that it states, and linked only on request', async () => {
  const stores = await openWorkspace();
  const { workspace } = stores;
  const code = temporaryFolder();
  const site = (slug: string, more = {}) =>
    siteIn(workspace, { slug, domain: `${slug}.example`, url: `https://${slug}.example`, ...more });
  const bakery = site('bakery', { repo_path: '/set/by/hand', app_subdir: 'web' });
  const [cafe, florist] = [site('cafe'), site('florist'), site('nobody')];

  const install = { dependencies: { astro: '5' } };
  write(join(code, 'a/bakery.example/.git/HEAD'), '');
  write(join(code, 'clients/2026/b/.git/HEAD'), '');
  write(join(code, 'clients/2026/b/package.json'), JSON.stringify(install));
  write(
    join(code, 'clients/2026/b/astro.config.mjs'),
    `export default {\n  site: 'https://www.bakery.example/',\n};`,
  );
  write(join(code, 'cafe/.git'), 'gitdir: elsewhere');
  write(join(code, 'cafe/public/CNAME'), 'WWW.cafe.example\n');
  write(join(code, 'florist.example/.git/HEAD'), '');
  write(join(code, 'agents/florist/.git'), 'gitdir: ../../florist.example/.git/worktrees/florist');
  write(join(code, 'agents/florist/CNAME'), 'florist.example');
  write(join(code, 'node_modules/nobody.example/.git/HEAD'), '');
  symlinkSync(code, join(code, 'again'));

  const found = await matchRepositories(stores, [code], false);
  expect(found.applied).toBe(0);
  expect(found.matches.map(({ siteUid, repoPath, matchedVia }) => [siteUid, repoPath, matchedVia])).toEqual(
    expect.arrayContaining([
      [bakery, join(code, 'clients/2026/b'), 'astro.config.mjs'],
      [cafe, join(code, 'cafe'), 'public/CNAME'],
      [florist, join(code, 'florist.example'), 'folder name'],
    ]),
  );
  expect(found.matches).toHaveLength(3);
  expect(getSite(workspace, bakery)).toMatchObject({ repo_path: '/set/by/hand' });

  expect(await matchRepositories(stores, [code], true)).toEqual({ ...found, applied: 3 });
  expect(getSite(workspace, bakery)).toMatchObject({
    repo_path: join(code, 'clients/2026/b'),
    framework: 'astro',
    app_subdir: '',
    has_repo: 1,
  });
  expect((await matchRepositories(stores, [code], true)).applied).toBe(0);
  await expect(matchRepositories(stores, [join(code, 'gone')], true)).rejects.toMatchObject({
    code: 'not_found',
  });
});
