import { execFileSync } from 'node:child_process';
import {
  existsSync,
  globSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { orNothing } from '#engine/storage/or-nothing.ts';
import { codeIn } from '#test/support/code-in.ts';
import { pretendPlatform } from '#test/support/pretend.ts';
import { readCode } from '#test/support/read-code.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { GitFailure } from './git-failure.ts';
import { askGit } from './git-process.ts';
import { hasSandbox } from './git-sandbox.ts';
import { openRepository, withAccessTo } from './open-repository.ts';

afterEach(() => vi.unstubAllEnvs());

const LED_AWAY = { reason: 'repository_led_away' };

test('a repository that takes the place of another one is read as it is, once it is noted where it is kept', async () => {
  const [first, second] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  let code = await codeIn(first.folder);
  const head = () => readCode(code, 'rev-parse', 'refs/heads/main');
  await head();
  renameSync(first.folder, join(temporaryFolder(), 'old'));
  await expect(head()).rejects.toMatchObject({ reason: 'folder_gone' });
  execFileSync('git', [
    'clone',
    '-q',
    '--separate-git-dir',
    join(temporaryFolder(), 'git'),
    second.remote,
    first.folder,
  ]);
  await expect(head()).rejects.toMatchObject(LED_AWAY);
  code = await codeIn(first.folder);
  expect(await head()).toBe(`${second.git('rev-parse', 'main')}\n`);
});

/** What somebody who may write only in a code folder can do to have another repository read. */
const WAYS_AWAY: [string, (git: string, other: string) => void][] = [
  ['its folder', (own, other) => replace(own, other)],
  [
    'the name of its folder',
    (own, other) => {
      rmSync(own, { recursive: true });
      writeFileSync(own, `gitdir: ${other}\n`);
    },
  ],
  ['refs', (own, other) => replace(join(own, 'refs'), join(other, 'refs'))],
  [
    'refs below a branch',
    (own, other) => symlinkSync(join(other, 'refs'), join(own, 'refs/heads/ab'), 'junction'),
  ],
  ['packs', (own, other) => replace(join(own, 'objects/pack'), join(other, 'objects/pack'))],
  [
    'borrowed objects',
    (own, other) => writeFileSync(join(own, 'objects/info/alternates'), `#\n${join(other, 'objects')}\n`),
  ],
  [
    'objects that a folder of its own borrows',
    (own, other) => {
      mkdirSync(join(own, 'more/info'), { recursive: true });
      writeFileSync(join(own, 'more/info/alternates'), `"${join(other, 'objects')}"\n`);
      writeFileSync(join(own, 'objects/info/alternates'), '../more\n');
    },
  ],
];

function replace(path: string, target: string): void {
  rmSync(path, { recursive: true });
  symlinkSync(target, path, 'junction');
}

test.each(WAYS_AWAY)('a repository is not read once %s leads to another one', async (_what, lead) => {
  const [own, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const secret = other.commit({ 'a.md': 'Secret\n' });
  other.git('gc', '-q');
  const code = await codeIn(own.folder);
  const read = async () => (await readCode(code, 'rev-list', '--all')).includes(secret);
  expect(await read()).toBe(false);
  // Only the sandbox holds what happens after the look at the repository.
  using opened = await openRepository(code);
  lead(join(own.folder, '.git'), join(other.folder, '.git'));
  await expect(read()).rejects.toMatchObject(LED_AWAY);
  if (hasSandbox())
    await expect(askGit(opened.place, ['cat-file', 'blob', `${secret}:a.md`])).rejects.toThrow(GitFailure);
});

test('a code folder in another site’s is not read once a link to another repository takes its place', async () => {
  const [site, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const shop = join(site.folder, 'shop');
  site.git('clone', '-q', site.remote, shop);
  const code = await codeIn(shop);
  replace(shop, other.folder);
  await expect(readCode(code, 'log')).rejects.toMatchObject(LED_AWAY);
});

test('a further working tree says that its repository is gone, also when that was there before', async () => {
  const site = new SiteRepository({ 'a.md': 'One\n' });
  const tree = join(temporaryFolder(), 'tree');
  site.git('worktree', 'add', '-q', '-b', 'menu', tree);
  const code = await codeIn(tree);
  await readCode(code, 'log', 'main');
  renameSync(join(site.folder, '.git'), join(site.folder, 'moved'));
  await expect(readCode(code, 'log', 'main')).rejects.toMatchObject({ reason: 'repository_gone' });
});

test('a link to a folder within a repository is none', async () => {
  const { folder } = new SiteRepository({ 'shop/a.md': 'One\n' });
  const link = join(temporaryFolder(), 'shop');
  symlinkSync(join(folder, 'shop'), link, 'junction');
  const code = { path: link, origin: null, places: { [link]: join(folder, 'shop') } };
  await expect(readCode(code, 'log')).rejects.toMatchObject({ reason: 'no_repository' });
});

test.skipIf(process.platform === 'win32')(
  'a named pipe or thousands of folders among the branches keep nobody waiting',
  async () => {
    const { folder } = new SiteRepository({ 'a.md': 'One\n' });
    const code = await codeIn(folder);
    const log = () => readCode(code, 'log', '--format=%s', 'main');
    const branches = join(folder, '.git/refs/heads');
    execFileSync('mkfifo', [join(branches, 'pipe')]);
    await expect(log()).rejects.toMatchObject({ reason: 'repository_odd' });
    rmSync(join(branches, 'pipe'));
    for (let number = 0; number < 3_000; number += 1) {
      mkdirSync(join(branches, `many/${number}`), { recursive: true });
    }
    await expect(log()).rejects.toMatchObject({ reason: 'repository_odd' });
    rmSync(join(branches, 'many'), { recursive: true });
    // The owner's own list of files that git leaves out.
    replace(join(folder, '.git/info/exclude'), join(temporaryFolder(), 'ignored'));
    expect(await log()).toBe('Change the site\n');
  },
);

/** A program that is found before any other of its name. */
function program(name: string, script: string): void {
  const folder = temporaryFolder();
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
}

test('a Mac is asked for the developer tools before its own git is run, which would offer to install them', async ({
  skip,
}) => {
  skip(!existsSync('/usr/bin/git'), 'needs a git where Macs have theirs');
  const { folder } = new SiteRepository({ 'a.md': 'One\n' });
  const code = await codeIn(folder);
  const log = () => readCode(code, 'log', '--format=%s', 'main');
  pretendPlatform('darwin');
  vi.stubEnv('PATH', '/usr/bin:/bin');
  program('xcode-select', 'exit 2');
  await expect(log()).rejects.toMatchObject({ reason: 'git_missing' });
  program('git', 'echo "xcrun: error: invalid active developer path (/Library/Developer)" >&2; exit 1');
  await expect(log()).rejects.toMatchObject({ reason: 'git_missing' });
  program('git', 'exec /usr/bin/git "$@"');
  expect(await log()).toBe('Change the site\n');
  vi.stubEnv('PATH', '/usr/bin:/bin');
  program('xcode-select', 'test "$1" = -p');
  expect(await log()).toBe('Change the site\n');
});

test('a git that is ended leaves no helper behind, not even one that waits for a named pipe', async ({
  skip,
}) => {
  skip(!hasSandbox(), 'needs bubblewrap');
  const { folder } = new SiteRepository({ 'a.md': '' });
  using site = await openRepository(await codeIn(folder));
  // Newer versions of git pass over one among the branches.
  execFileSync('mkfifo', [join(folder, '.git/packed-refs')]);
  const place = withAccessTo(site, site.place);
  const list = askGit(place, ['ls-remote', site.place.folder], { longestMs: 2_000 });
  await expect(list).rejects.toMatchObject({ reason: 'git_too_slow' });
  const running = () =>
    globSync('/proc/[0-9]*/cmdline').filter((file) =>
      orNothing(() => [readFileSync(file, 'utf8')]).some((command) => command.includes(site.place.folder)),
    );
  await expect.poll(running).toEqual([]);
});
