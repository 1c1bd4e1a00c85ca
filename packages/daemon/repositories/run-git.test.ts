import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join, relative } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { codeIn } from '#test/support/code-in.ts';
import { pretendPlatform } from '#test/support/pretend.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { GitFailure } from './git-failure.ts';
import { hasSandbox } from './git-sandbox.ts';
import { openRepository } from './open-repository.ts';
import { runGit, runGitOnline } from './run-git.ts';

afterEach(() => vi.unstubAllEnvs());

function git(folder: string, ...args: string[]): string {
  return execFileSync('git', ['-C', folder, ...args], { encoding: 'utf8', stdio: 'pipe' }).trim();
}

const NO = { reason: 'repository_unreadable' };
const LED_AWAY = { reason: 'repository_led_away' };

/** Fetches a branch and pushes another one, as it is done for Work Orders. */
async function fetchAndPush(folder: string): Promise<string> {
  const code = await codeIn(folder);
  const refs = '+refs/heads/work:refs/remotes/origin/work';
  await runGitOnline(code, 'fetch', '--quiet', '--no-tags', 'origin', refs);
  const work = (await runGit(code, 'rev-parse', '--verify', 'refs/remotes/origin/work')).trim();
  await runGit(code, 'update-ref', 'refs/heads/seo/release', work);
  await runGitOnline(code, 'push', '--quiet', 'origin', 'refs/heads/seo/release:refs/heads/seo/release');
  return work;
}

function pushedWork(): SiteRepository {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  repository.commit({ 'a.md': 'Two\n' });
  repository.git('push', '-q', 'origin', 'main');
  repository.branch('work', { 'a.md': 'Three\n' });
  repository.git('push', '-q', 'origin', 'work');
  repository.git('branch', '-q', '-D', 'work');
  repository.git('update-ref', '-d', 'refs/remotes/origin/work');
  repository.git('reflog', 'expire', '--expire=now', '--all');
  repository.git('gc', '-q', '--prune=now');
  return repository;
}

function cloneOf({ remote }: SiteRepository, ...args: string[]): string {
  const folder = join(temporaryFolder(), 'my "site" é');
  execFileSync('git', ['clone', '-q', ...args, `file://${remote}`, folder]);
  return folder;
}

test.each<[string, (repository: SiteRepository) => string]>([
  ['a plain one', ({ folder }) => folder],
  ['a shallow one', (repository) => cloneOf(repository, '--depth=1')],
  [
    'one without old files',
    (repository) => {
      git(repository.remote, 'config', 'uploadpack.allowFilter', 'true');
      return cloneOf(repository, '--filter=blob:none', '--no-checkout');
    },
  ],
  [
    'a further working tree',
    (repository) => {
      const tree = join(temporaryFolder(), 'tree');
      repository.git('worktree', 'add', '-q', '-b', 'other', tree);
      return tree;
    },
  ],
  [
    'one that borrows its objects',
    ({ folder }) => {
      const borrower = join(temporaryFolder(), 'site');
      execFileSync('git', ['clone', '-q', '--shared', folder, borrower]);
      const alternates = join(borrower, '.git/objects/info/alternates');
      writeFileSync(
        alternates,
        `${relative(join(borrower, '.git/objects'), join(folder, '.git/objects'))}\n`,
      );
      git(borrower, 'remote', 'set-url', 'origin', git(folder, 'remote', 'get-url', 'origin'));
      return borrower;
    },
  ],
  [
    'one whose remote is beside it, and has files of its own',
    ({ folder, remote }) => {
      const beside = temporaryFolder();
      execFileSync('git', ['clone', '-q', '-b', 'work', remote, beside]);
      git(folder, 'remote', 'set-url', 'origin', `../${basename(beside)}`);
      return folder;
    },
  ],
  [
    'one that the owner’s settings for its folder reach by SSH',
    ({ folder, remote }) => {
      const home = temporaryFolder();
      const ssh = join(home, 'ssh');
      writeFileSync(ssh, `#!/bin/sh\nwhile [ $# -gt 1 ]; do shift; done\nexec sh -c "$1"\n`);
      chmodSync(ssh, 0o755);
      writeFileSync(
        join(home, 'work'),
        `[core]\n\tsshCommand = ${ssh}\n[url "ssh://host/"]\n\tinsteadOf = "at:"\n`,
      );
      writeFileSync(join(home, 'all'), `[includeIf "gitdir:${folder}/"]\n\tpath = work\n`);
      vi.stubEnv('GIT_CONFIG_GLOBAL', join(home, 'all'));
      git(folder, 'remote', 'set-url', 'origin', `at:${remote.slice(1)}`);
      return folder;
    },
  ],
])('fetches to and pushes from %s, which stays whole', async (_kind, prepare) => {
  const repository = pushedWork();
  const folder = prepare(repository);
  const ours = temporaryFolder();
  vi.stubEnv('TMPDIR', ours);
  const work = await fetchAndPush(folder);
  git(folder, 'gc', '-q', '--prune=now');
  expect(await runGit(await codeIn(folder), 'diff-tree', '-r', '--name-only', `${work}^`, work)).toBe(
    'a.md\n',
  );
  git(folder, 'fsck', '--strict');
  const remote = git(folder, 'ls-remote', '--heads', 'origin', 'seo/release');
  expect(remote.slice(0, work.length)).toBe(work);
  expect(readdirSync(ours)).toEqual([]);
});

test('the repository knows all that was fetched and pushed, as after its owner’s own git', async () => {
  const repository = pushedWork();
  const { folder } = repository;
  const names = ['one', 'two/three', 'four'].map((name) => `refs/heads/${name}`);
  for (const name of names) git(repository.remote, 'update-ref', name, 'work');
  await runGitOnline(await codeIn(folder), 'fetch', '--quiet', 'origin');
  await runGitOnline(await codeIn(folder), 'push', '--quiet', 'origin', 'main:refs/heads/release');
  const remote = git(folder, 'ls-remote', '--heads', 'origin').replaceAll('\trefs/heads/', ' ');
  expect(remote).toContain('release');
  expect(git(folder, 'for-each-ref', '--format=%(objectname) %(refname:lstrip=3)', 'refs/remotes')).toBe(
    remote,
  );
});

test('fetches from a whole repository in one file, which lies elsewhere', async () => {
  const { folder } = pushedWork();
  const bundle = join(temporaryFolder(), 'site.bundle');
  const commit = git(folder, 'rev-parse', 'main');
  git(folder, 'bundle', 'create', '-q', bundle, 'main');
  git(folder, 'remote', 'set-url', 'origin', bundle);
  await runGitOnline(
    await codeIn(folder),
    'fetch',
    '--quiet',
    'origin',
    '+refs/heads/main:refs/remotes/origin/new',
  );
  expect(git(folder, 'rev-parse', 'origin/new')).toBe(commit);
});

test('a remote that is a program is refused, and one that needs a login of its repository’s own is told', async () => {
  const { folder } = pushedWork();
  const ran = join(temporaryFolder(), 'ran');
  git(folder, 'remote', 'set-url', 'origin', `ext::touch ${ran}`);
  await expect(fetchAndPush(folder)).rejects.toMatchObject({ details: { reason: 'remote_is_program' } });
  git(folder, 'remote', 'set-url', 'origin', 'ssh://127.0.0.1:1/site');
  git(folder, 'config', 'core.sshCommand', `touch ${ran};`);
  await expect(fetchAndPush(folder)).rejects.toMatchObject({ details: { reason: 'remote_needs_own_login' } });
  expect(existsSync(ran)).toBe(false);
});

test('the name of who has the old files of a repository is no option of a command', async () => {
  const repository = pushedWork();
  git(repository.remote, 'config', 'uploadpack.allowFilter', 'true');
  const folder = cloneOf(repository, '--filter=blob:none', '--no-checkout');
  const ran = join(temporaryFolder(), 'ran');
  git(folder, 'config', '--unset', 'remote.origin.promisor');
  git(folder, 'config', '--unset', 'remote.origin.partialclonefilter');
  git(folder, 'config', 'extensions.partialClone', `--upload-pack=touch ${ran};`);
  await expect(
    runGitOnline(await codeIn(folder), 'cat-file', '-p', 'refs/heads/main:a.md'),
  ).rejects.toMatchObject(NO);
  expect(existsSync(ran)).toBe(false);
});

test('a repository that takes the place of another one is read as it is, once it is noted where it is kept', async () => {
  const [first, second] = [pushedWork(), pushedWork()];
  let code = await codeIn(first.folder);
  const head = () => runGit(code, 'rev-parse', 'refs/heads/main');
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
  const read = async () => (await runGit(code, 'rev-list', '--all')).includes(secret);
  expect(await read()).toBe(false);
  // Only the sandbox holds what happens after the look at the repository.
  using opened = await openRepository(code);
  lead(join(own.folder, '.git'), join(other.folder, '.git'));
  await expect(read()).rejects.toMatchObject(LED_AWAY);
  if (hasSandbox())
    await expect(opened.run('cat-file', 'blob', `${secret}:a.md`)).rejects.toThrow(GitFailure);
});

test('a code folder in another site’s is not read once a link to another repository takes its place', async () => {
  const [site, other] = [new SiteRepository({ 'a.md': 'One\n' }), new SiteRepository({ 'a.md': 'Two\n' })];
  const shop = join(site.folder, 'shop');
  site.git('clone', '-q', site.remote, shop);
  const code = await codeIn(shop);
  replace(shop, other.folder);
  await expect(runGit(code, 'log')).rejects.toMatchObject(LED_AWAY);
});

test('a further working tree says that its repository is gone, also when that was there before', async () => {
  const site = new SiteRepository({ 'a.md': 'One\n' });
  const tree = join(temporaryFolder(), 'tree');
  site.git('worktree', 'add', '-q', '-b', 'menu', tree);
  const code = await codeIn(tree);
  await runGit(code, 'log', 'main');
  renameSync(join(site.folder, '.git'), join(site.folder, 'moved'));
  await expect(runGit(code, 'log', 'main')).rejects.toMatchObject({ reason: 'repository_gone' });
});

test('a link to a folder within a repository is none', async () => {
  const { folder } = new SiteRepository({ 'shop/a.md': 'One\n' });
  const link = join(temporaryFolder(), 'shop');
  symlinkSync(join(folder, 'shop'), link, 'junction');
  const code = { path: link, origin: null, places: { [link]: join(folder, 'shop') } };
  await expect(runGit(code, 'log')).rejects.toMatchObject({ reason: 'no_repository' });
});

test.skipIf(process.platform === 'win32')(
  'a named pipe or thousands of folders among the branches keep nobody waiting',
  async () => {
    const { folder } = new SiteRepository({ 'a.md': 'One\n' });
    const code = await codeIn(folder);
    const log = () => runGit(code, 'log', '--format=%s', 'main');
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

test('a login comes also from the settings that only Apple’s git has', async ({ skip }) => {
  skip(process.platform === 'win32', 'needs a shell script that stands in for git');
  const { folder } = pushedWork();
  const logins: (string | undefined)[] = [];
  const host = createServer(({ headers }, response) => {
    logins.push(headers.authorization);
    response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Code"' }).end();
  });
  await once(host.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void host.close());
  git(folder, 'remote', 'set-url', 'origin', `http://127.0.0.1:${(host.address() as AddressInfo).port}/site`);
  const helper = '!echo username=sam; echo password=key;:';
  program(
    'git',
    `case "$*" in *--show-scope*) printf 'unknown\\0credential.helper\\n${helper}\\0';; esac\nPATH=\${PATH#*:} exec git "$@"`,
  );
  await expect(runGitOnline(await codeIn(folder), 'ls-remote', 'origin')).rejects.toMatchObject({
    said: expect.stringContaining('Authentication failed'),
  });
  expect(logins).toEqual([undefined, `Basic ${btoa('sam:key')}`]);
});

test('a Mac is asked for the developer tools before its own git is run, which would offer to install them', async ({
  skip,
}) => {
  skip(!existsSync('/usr/bin/git'), 'needs a git where Macs have theirs');
  const { folder } = new SiteRepository({ 'a.md': 'One\n' });
  const code = await codeIn(folder);
  const log = () => runGit(code, 'log', '--format=%s', 'main');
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
