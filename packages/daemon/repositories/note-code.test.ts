import { readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { readCode } from '#test/support/read-code.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { askOrigin } from './ask-origin.ts';
import { codeOf } from './note-code.ts';

afterEach(() => vi.unstubAllEnvs());

const mirror = { folder: '/', env: {} };

/** The code of a site whose owner chooses a folder, while another site has its own. */
async function chosen(path: string, other: SiteRepository) {
  const stores = await openWorkspace();
  const { workspace } = stores;
  siteIn(workspace, { slug: 'other', url: 'https://other.example/', repo_path: other.folder });
  const site = getSite(workspace, siteIn(workspace, { repo_path: path }))!;
  return (await codeOf(stores, site))!;
}

test.each<[string, prepare: (own: SiteRepository, other: SiteRepository) => void]>([
  [
    'is said to be another site’s',
    (own, other) => {
      rmSync(join(own.folder, '.git'), { recursive: true });
      writeFileSync(join(own.folder, '.git'), `gitdir: ${join(other.folder, '.git')}\n`);
    },
  ],
  [
    'borrows objects there',
    (own, other) => {
      const objects = join(other.folder, '.git/objects');
      writeFileSync(join(own.folder, '.git/objects/info/alternates'), `${objects}\n`);
    },
  ],
  [
    'has the branches of another site’s',
    (own, other) => {
      const refs = join(own.folder, '.git/refs/heads/more');
      symlinkSync(join(other.folder, '.git/refs/heads'), refs, 'junction');
    },
  ],
])('a repository that %s before the owner chooses it is not read', async (_how, prepare) => {
  const [own, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  prepare(own, other);
  const code = await chosen(own.folder, other);
  await expect(readCode(code, 'log', '--all')).rejects.toMatchObject({ reason: 'repository_led_away' });
});

test('nothing is fetched from an "origin" that an agent can lead to another site', async () => {
  const [own, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const unreadable = ['file://another-computer/site.git', 'file:///a%2Fb'];
  for (const origin of [other.folder, `file://${other.folder}/.git`, './later', 'later', ...unreadable]) {
    own.git('remote', 'set-url', 'origin', origin);
    const code = await chosen(own.folder, other);
    await expect(
      askOrigin(mirror, code, 'fetch', ['ls-remote', 'origin'], { longestMs: 10_000 }),
    ).rejects.toMatchObject({
      details: { reason: 'origin_changed' },
    });
  }
});

test('an "origin" that `git remote -v` shows as another one is not used, nor once it shows what it is', async () => {
  const [own, stranger] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  own.git('remote', 'set-url', 'origin', stranger.remote);
  own.git('config', `url.${own.remote}.insteadOf`, stranger.remote);
  const code = await chosen(own.folder, stranger);
  const asked = () => askOrigin(mirror, code, 'push', ['ls-remote', 'origin'], { longestMs: 10_000 });
  await expect(asked()).rejects.toMatchObject({ details: { reason: 'remote_needs_own_login' } });
  own.git('config', '--unset', `url.${own.remote}.insteadOf`);
  await expect(asked()).rejects.toMatchObject({ details: { reason: 'origin_changed' } });
});

test('what belongs to another user is read once the owner trusts it, and so is where it came from', async ({
  skip,
}) => {
  skip(process.platform === 'win32', 'needs a shell script that stands in for git');
  const [own, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const tools = temporaryFolder();
  const asStranger =
    'case "$*" in *--git-common-dir*|*--list*) export GIT_TEST_ASSUME_DIFFERENT_OWNER=1;; esac';
  writeFileSync(join(tools, 'git'), `#!/bin/sh\n${asStranger}\nPATH=\${PATH#*:} exec git "$@"\n`, {
    mode: 0o755,
  });
  vi.stubEnv('PATH', `${tools}:${process.env.PATH}`);
  vi.stubEnv('GIT_CONFIG_GLOBAL', join(tools, 'settings'));
  const trust = (folder: string) => own.git('config', '--global', '--add', 'safe.directory', folder);
  const code = await chosen(own.folder, other);
  const read = () => readCode(code, 'log', '--format=%s', 'main');
  const asked = () => askOrigin(mirror, code, 'fetch', ['ls-remote', 'origin'], { longestMs: 10_000 });
  await expect(read()).rejects.toMatchObject({ reason: 'folder_of_another_user' });
  trust(own.folder);
  expect(await read()).toBe('Change the site\n');
  await expect(asked()).rejects.toMatchObject({ reason: 'remote_of_another_user' });
  trust(own.remote);
  expect(await asked()).toContain('refs/heads/main');
});

test.each(['core.repositoryFormatVersion=9', 'extensions.later=true', 'extensions.objectFormat=sha3'])(
  'a repository with %s needs a newer git, and is read as it is once there is one',
  async (newer) => {
    const own = new SiteRepository({ 'a.md': 'One\n' });
    const settings = join(own.folder, '.git/config');
    const before = readFileSync(settings);
    own.git('config', 'core.repositoryFormatVersion', '1');
    own.git('config', ...newer.split('='));
    const after = readFileSync(settings);
    const stores = await openWorkspace();
    const site = getSite(stores.workspace, siteIn(stores.workspace, { repo_path: own.folder }))!;
    const asked = async () =>
      askOrigin(mirror, (await codeOf(stores, site))!, 'fetch', ['ls-remote', 'origin']);
    const outdated = { reason: 'git_outdated' };
    await expect(asked()).rejects.toMatchObject(outdated);
    writeFileSync(settings, before);
    expect(await asked()).toContain('refs/heads/main');
    writeFileSync(settings, after);
    await expect(asked()).rejects.toMatchObject(outdated);
    await expect(readCode((await codeOf(stores, site))!, 'log')).rejects.toMatchObject(outdated);
  },
);

test.each<[string, prepare: (other: SiteRepository) => string]>([
  [
    'a further working tree of another site’s',
    (other) => {
      const tree = join(temporaryFolder(), 'tree');
      other.git('worktree', 'add', '-q', '-b', 'tree', tree);
      return tree;
    },
  ],
  [
    'a submodule of another site’s',
    (other) => {
      const add = ['submodule', 'add', '-q', new SiteRepository({ 'a.md': 'Three\n' }).remote, 'shop'];
      other.git('-c', 'protocol.file.allow=always', ...add);
      return join(other.folder, 'shop');
    },
  ],
  [
    'one that lies in another site’s',
    (other) => {
      other.git('clone', '-q', new SiteRepository({ 'a.md': 'Three\n' }).remote, 'shop');
      return join(other.folder, 'shop');
    },
  ],
  ['one that another site has too', ({ folder }) => folder],
])('the owner can choose %s', async (_what, prepare) => {
  const other = new SiteRepository({ 'a.md': 'One\n' });
  const code = await chosen(prepare(other), other);
  expect(await readCode(code, 'log', '--format=%s', 'main')).toBe('Change the site\n');
  expect(await askOrigin(mirror, code, 'fetch', ['ls-remote', 'origin'], { longestMs: 10_000 })).toContain(
    'refs/heads/main',
  );
});

test('a link in another site’s folder that leads out of there is not read', async () => {
  const [other, third] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const link = join(other.folder, 'shop');
  symlinkSync(third.folder, link, 'junction');
  const code = await chosen(link, other);
  await expect(readCode(code, 'log')).rejects.toMatchObject({ reason: 'repository_led_away' });
});
