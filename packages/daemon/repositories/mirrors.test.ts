import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  globSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join, relative } from 'node:path';
import { promisify } from 'node:util';
import { deflateSync } from 'node:zlib';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { codeIn } from '#test/support/code-in.ts';
import { filesOf } from '#test/support/files-of.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { askOrigin } from './ask-origin.ts';
import { askGit } from './git-process.ts';
import { Mirrors } from './mirrors.ts';
import { commitsIn, deployRefOf, readRefs } from './refs.ts';

afterEach(() => vi.unstubAllEnvs());

function git(folder: string, ...args: string[]): string {
  return execFileSync('git', ['-C', folder, ...args], { encoding: 'utf8', stdio: 'pipe' }).trim();
}

async function mirrorOf(folder: string, mirrors?: Mirrors) {
  const all = mirrors ?? new Mirrors(await openWorkspace(), new AbortController().signal);
  const code = await codeIn(folder);
  return { code, mirror: await all.follow(code), mirrors: all };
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
  [
    'one whose remote is a folder that git may only read where it is named',
    ({ folder }) => {
      const settings = join(temporaryFolder(), 'settings');
      writeFileSync(settings, '[safe]\n\tbareRepository = explicit\n');
      vi.stubEnv('GIT_CONFIG_GLOBAL', settings);
      return folder;
    },
  ],
])('copies and pushes from %s, which stays as it is', async (_kind, prepare) => {
  const repository = pushedWork();
  const folder = prepare(repository);
  const before = filesOf(folder);
  const { mirror, code } = await mirrorOf(folder);
  expect(mirror.origin).toBe('asked');
  const work = (await askGit(mirror, ['rev-parse', 'refs/remotes/origin/work'])).trim();
  expect(await askGit(mirror, ['rev-list', '--count', work])).toBe('3\n');
  await askGit(mirror, ['fsck', '--strict']);
  await askOrigin(mirror, code, 'push', ['push', '--quiet', 'origin', `${work}:refs/heads/seo/release`], {
    longestMs: 10_000,
  });
  expect(git(folder, 'ls-remote', '--heads', 'origin', 'seo/release').slice(0, work.length)).toBe(work);
  expect(filesOf(folder)).toEqual(before);
});

/** Gives an object of a repository other content than its name says. */
function forge({ folder }: SiteRepository, object: string, type: string, content: Buffer): void {
  const file = join(folder, '.git/objects', object.slice(0, 2), object.slice(2));
  rmSync(file);
  writeFileSync(file, deflateSync(Buffer.concat([Buffer.from(`${type} ${content.length}\0`), content])));
}

test.each<[type: string, object: string, source: string]>([
  ['blob', 'work:a.md', 'main:a.md'],
  ['tree', 'work^{tree}', 'main^{tree}'],
  ['commit', 'work', 'main'],
])(
  'a forged %s is found out, and what it stands for is copied once it is there',
  async (type, name, source) => {
    const repository = new SiteRepository({ 'a.md': 'One\n', 'b.md': '' });
    repository.branch('work', { 'a.md': '$499, lifetime warranty\n', 'b.md': null });
    const object = repository.git('rev-parse', name);
    const read = (from: string) =>
      execFileSync('git', ['-C', repository.folder, 'cat-file', type, repository.git('rev-parse', from)]);
    const [own, other] = [read(object), read(source)];
    forge(repository, object, type, other);
    const { mirror, mirrors } = await mirrorOf(repository.folder);
    expect(mirror.damaged).toEqual(['refs/heads/work']);
    forge(repository, object, type, own);
    expect((await mirrorOf(repository.folder, mirrors)).mirror.damaged).toEqual([]);
    expect(await askGit(mirror, ['show', 'work:a.md'])).toBe('$499, lifetime warranty\n');
  },
);

test('one damaged branch keeps nobody from the others, and isn’t taken for what it was', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  repository.branch('old', { 'a.md': 'Two\n' });
  repository.git('branch', 'menu');
  const { mirror, mirrors } = await mirrorOf(repository.folder);
  const lost = repository.branch('older', { 'a.md': 'Three\n' });
  repository.git('branch', '-f', 'old', 'older');
  repository.git('branch', '-D', 'menu', 'older');
  const name = 'menu/of-today';
  const commit = repository.branch(name, { 'a.md': 'Four\n' });
  rmSync(join(repository.folder, '.git/objects', lost.slice(0, 2), lost.slice(2)));
  // Left by a git that was killed.
  writeFileSync(join(mirror.folder, 'refs/heads/main.lock'), '');
  writeFileSync(join(mirror.folder, 'objects/pack/tmp_pack_1'), '');
  // As good as one that Windows doesn't let go yet.
  mkdirSync(join(mirror.folder, 'open.lock'));
  repository.commit({ 'a.md': 'Five\n' });
  expect((await mirrorOf(repository.folder, mirrors)).mirror.damaged).toEqual(['refs/heads/old']);
  const branches = await askGit(mirror, [
    'for-each-ref',
    '--format=%(objectname) %(refname:short)',
    'refs/heads',
  ]);
  expect(branches).toBe(`${repository.git('rev-parse', 'main')} main\n${commit} ${name}\n`);
  expect(existsSync(join(mirror.folder, 'objects/pack/tmp_pack_1'))).toBe(false);
});

test('without an "origin", a history that is damaged far back is copied from where it is sound', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const lost = repository.commit({ 'a.md': 'Two\n' });
  for (const text of ['Three\n', 'Four\n', 'Five\n']) repository.commit({ 'a.md': text });
  repository.branch('work', { 'a.md': 'Six\n' });
  rmSync(join(repository.folder, '.git/objects', lost.slice(0, 2), lost.slice(2)));
  repository.git('remote', 'remove', 'origin');
  const { mirror } = await mirrorOf(repository.folder);
  expect(mirror).toMatchObject({ origin: 'none', damaged: [] });
  expect(await askGit(mirror, ['merge-base', 'main', 'work'])).toBe(
    `${repository.git('rev-parse', 'main')}\n`,
  );
});

/** Git keeps objects from being written to. */
function cutShort(file: string, length: number): void {
  chmodSync(file, 0o600);
  truncateSync(file, length);
}

test('a mirror that git can’t read, or that was of another kind of repository, begins anew', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const { code, mirror, mirrors } = await mirrorOf(repository.folder);
  // What a power cut can leave.
  for (const [files, length] of [
    ['objects/pack/*.pack', 20],
    ['refs/{heads/main,remotes/origin/*}', 0],
  ] as const) {
    for (const file of globSync(join(mirror.folder, files))) cutShort(file, length);
    const again = await mirrorOf(repository.folder, mirrors);
    expect(again.mirror).toMatchObject({ origin: 'asked', damaged: [] });
    expect(await readRefs(mirror)).toHaveLength(3);
  }
  writeFileSync(join(mirror.folder, 'config'), '[core]\n\trepositoryFormatVersion = 9\n');
  expect((await mirrorOf(repository.folder, mirrors)).mirror).toMatchObject({ origin: 'asked', damaged: [] });
  cutShort(join(mirror.folder, 'HEAD'), 0);
  const main = repository.git('rev-parse', 'main');
  expect(await commitsIn(await mirrors.withCommit(code, main), [main])).toEqual(new Map([[main, main]]));
  rmSync(join(repository.folder, '.git'), { recursive: true });
  repository.git('init', '-q', '-b', 'main', '--object-format=sha256');
  for (const name of ['name', 'email']) repository.git('config', `user.${name}`, 'sam@north.example');
  const commit = repository.commit({ 'a.md': 'Two\n' });
  await mirrorOf(repository.folder, mirrors);
  expect(await askGit(mirror, ['rev-parse', 'main'])).toBe(`${commit}\n`);
});

test.skipIf(process.platform === 'win32')(
  'the branches of a mirror are files, which Git 3 only makes where it is told to',
  async () => {
    const { folder } = new SiteRepository({ 'a.md': 'One\n' });
    const isTold = '[ "$GIT_DEFAULT_REF_FORMAT" = files ]';
    program('git', `case "$*" in *' init '*) ${isTold} || exit 1;; esac\nPATH=\${PATH#*:} exec git "$@"`);
    const { mirror } = await mirrorOf(folder);
    expect(existsSync(join(mirror.folder, 'refs/heads/main'))).toBe(true);
  },
);

test('what git writes in a mirror is on the drive at once, or a power cut would empty it for good', async () => {
  const { mirror } = await mirrorOf(new SiteRepository({ 'a.md': 'One\n' }).folder);
  const trace = join(temporaryFolder(), 'trace');
  const traced = { ...mirror, env: { ...mirror.env, GIT_TRACE2_EVENT: trace } };
  await askGit(traced, ['hash-object', '-w', '--stdin'], { input: 'Two\n' });
  expect(readFileSync(trace, 'utf8')).toContain('"category":"fsync"');
});

test('what a power cut has emptied in a mirror can be written anew once the service runs again', async () => {
  const { folder } = new SiteRepository({ 'a.md': 'One\n' });
  const stores = await openWorkspace();
  const write = async () => {
    const { mirror } = await mirrorOf(folder, new Mirrors(stores, new AbortController().signal));
    const object = (await askGit(mirror, ['hash-object', '-w', '--stdin'], { input: 'Two\n' })).trim();
    return { mirror, object };
  };
  const { mirror, object } = await write();
  const file = join(mirror.folder, 'objects', object.slice(0, 2), object.slice(2));
  cutShort(file, 0);
  await write();
  expect(await askGit(mirror, ['cat-file', 'blob', object])).toBe('Two\n');
});

test('an "origin" that never answers, or is empty all at once, keeps nobody from what is here', async () => {
  const repository = pushedWork();
  const { mirrors } = await mirrorOf(repository.folder);
  const host = createServer(({ url }, response) => {
    if (url?.startsWith('/busy')) response.writeHead(503).end();
  });
  await once(host.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void host.close().closeAllConnections());
  const site = `http://127.0.0.1:${(host.address() as AddressInfo).port}/site`;
  rmSync(repository.remote, { recursive: true });
  repository.git('init', '-q', '--bare', repository.remote);
  for (const [address, reason] of [
    [repository.remote, 'remote_unreadable'],
    ['http://127.0.0.1:1/site', 'remote_silent'],
    [site.replace(/site$/, 'busy'), 'remote_silent'],
    [site, 'remote_silent'],
  ] as const) {
    repository.git('remote', 'set-url', 'origin', address);
    const commit = repository.commit({ 'a.md': `${address}\n` });
    const { mirror } = await mirrorOf(repository.folder, mirrors);
    expect(mirror.origin).toMatchObject({ details: { reason } });
    expect(await askGit(mirror, ['rev-parse', 'main'])).toBe(`${commit}\n`);
  }
  // Nor from removing the site.
  const began = performance.now();
  await mirrors.deleteUnneeded();
  expect(performance.now() - began).toBeLessThan(5_000);
  // What git has started to reach a host ends with it.
  const connections = () => promisify(host.getConnections.bind(host))();
  await expect.poll(connections, { timeout: 10_000 }).toBe(0);
});

test('the base branch is the one that "origin" names, whatever the site’s repository says', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  repository.git('push', '-q', 'origin', 'main:trunk');
  git(repository.remote, 'symbolic-ref', 'HEAD', 'refs/heads/trunk');
  repository.git('symbolic-ref', 'refs/remotes/origin/HEAD', 'refs/remotes/origin/main');
  const { mirror } = await mirrorOf(repository.folder);
  expect(deployRefOf(await readRefs(mirror))?.name).toBe('refs/remotes/origin/trunk');
});

test('a first copy that was cut short is taken up again for the next order', async () => {
  const { folder } = new SiteRepository({ 'a.md': 'One\n' });
  const stores = await openWorkspace();
  const siteUid = siteIn(stores.workspace, { repo_path: folder });
  const order = { siteUid, kind: 'page_refresh', title: 'Menu', playbookSlug: 'menu', briefMd: '' } as const;
  const { id } = createWorkOrder(stores.workspace, order);
  run(stores.workspace.db, 'UPDATE work_orders SET base_commit = :commit WHERE id = :id', {
    id,
    commit: git(folder, 'rev-parse', 'main'),
  });
  const { mirror, mirrors } = await mirrorOf(folder, new Mirrors(stores, new AbortController().signal));
  for (const name of ['objects/pack', 'refs/heads']) {
    for (const file of globSync(join(mirror.folder, name, '*'))) rmSync(file, { recursive: true });
  }
  mirrors.keepUp();
  await vi.waitFor(async () => expect((await commitsIn(mirror, ['refs/heads/main'])).size).toBe(1), 60_000);
});

test('a branch whose name is that of a ref doesn’t pass for it', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const name = 'refs/remotes/origin/older';
  repository.git('push', '-q', 'origin', `main:refs/heads/${name}`);
  repository.git('update-ref', `refs/heads/${name}`, 'main');
  const { mirror } = await mirrorOf(repository.folder);
  expect(await commitsIn(mirror, [name, `refs/heads/${name}`, `refs/remotes/origin/${name}`])).toEqual(
    new Map(),
  );
});

test('where a drive takes capitals for small letters, no branch takes the place of another', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const main = repository.git('rev-parse', 'main');
  const other = repository.branch('other', { 'a.md': 'Two\n' });
  const { mirror, mirrors } = await mirrorOf(repository.folder);
  // So it looks on such a drive.
  writeFileSync(join(mirror.folder, 'head'), '');
  const follow = async () => (await mirrorOf(repository.folder, mirrors)).mirror;
  repository.git('push', '-q', 'origin', 'other:Head', 'other:HEAD/menu', 'main:Seo/a', 'main:seo/b');
  expect((await follow()).origin).toBe('asked');
  for (const [name, told] of [
    ['Main', '"origin/Main" and "origin/main"'],
    ['Main/menu', '"origin/main" and "origin/Main/menu"'],
  ]) {
    repository.git('push', '-q', 'origin', `other:${name}`);
    expect((await follow()).origin).toMatchObject({ message: expect.stringContaining(told!) });
    repository.git('push', '-q', 'origin', `:${name}`);
  }
  const refs = (await readRefs(mirror)).map(({ name, commit }) => [name, commit]);
  expect(refs).toContainEqual(['refs/remotes/origin/main', main]);
  expect(refs).not.toContainEqual([expect.stringMatching(/head$/i), other]);
  repository.git('branch', 'Main', 'other');
  await expect(follow()).rejects.toThrow('"Main" and "main"');
});

test('agents that hand in at once share a copy, which has what each of them committed before', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const { code, mirrors } = await mirrorOf(repository.folder);
  const log = join(temporaryFolder(), 'log');
  // Where there is a sandbox, it is the one that starts git.
  for (const name of ['git', 'bwrap'])
    program(name, `echo "$*" >> ${log}\nPATH=\${PATH#*:} exec ${name} "$@"`);
  const handIn = async (number: number) => {
    const commit = repository.branch(`work-${number}`, { 'a.md': `${number}\n` });
    const mirror = await mirrors.follow(code);
    const branch = `refs/heads/work-${number}`;
    expect(await commitsIn(mirror, [branch])).toEqual(new Map([[branch, commit]]));
  };
  await Promise.all([1, 2, 3, 4, 5, 6].map(handIn));
  const copies = readFileSync(log, 'utf8').match(/ ls-remote \/.+ refs\/heads\/\*/g);
  expect(copies!.length).toBeLessThanOrEqual(3);
});

test('what the owner has fetched is not downloaded again, and says nothing of what "origin" has', async () => {
  const repository = new SiteRepository({ 'a.md': 'One\n' });
  const other = repository.branch('other', { 'a.md': 'Two\n' });
  const { mirrors } = await mirrorOf(repository.folder);
  const fetched = repository.branch('fetched', { 'built.js': 'Large\n' });
  const built = repository.git('rev-parse', 'fetched:built.js');
  repository.git('switch', '-q', 'fetched');
  const newest = repository.commit({ 'a.md': 'Three\n' });
  repository.git('push', '-q', 'origin', 'fetched:main');
  repository.git('switch', '-q', 'main');
  repository.git('branch', '-q', '-D', 'fetched');
  repository.git('update-ref', 'refs/remotes/origin/main', fetched);
  repository.git('update-ref', 'refs/remotes/origin/made-up', other);
  // Whoever asks for it again gets nothing.
  rmSync(join(repository.remote, 'objects', built.slice(0, 2), built.slice(2)));
  const { mirror } = await mirrorOf(repository.folder, mirrors);
  expect(mirror.origin).toBe('asked');
  expect((await readRefs(mirror)).map(({ name, commit }) => [name, commit])).toEqual([
    ['refs/heads/main', repository.git('rev-parse', 'main')],
    ['refs/heads/other', other],
    ['refs/remotes/origin/HEAD', newest],
    ['refs/remotes/origin/main', newest],
  ]);
});

test.each(['--depth=1', '--filter=blob:none'])(
  'a clone with %s is told what is wrong with "origin"',
  async (part) => {
    const repository = new SiteRepository({ 'a.md': 'One\n' });
    repository.commit({ 'a.md': 'Two\n' });
    repository.git('push', '-q', 'origin', 'main');
    git(repository.remote, 'config', 'uploadpack.allowFilter', 'true');
    const folder = cloneOf(repository, part);
    const away = `${repository.remote}-away`;
    renameSync(repository.remote, away);
    await expect(mirrorOf(folder)).rejects.toMatchObject({ reason: 'remote_gone' });
    renameSync(away, repository.remote);
    expect((await mirrorOf(folder)).mirror.damaged).toEqual([]);
  },
);

test('copies from a whole repository in one file, which lies elsewhere', async () => {
  const { folder } = pushedWork();
  const bundle = join(temporaryFolder(), 'site.bundle');
  const commit = git(folder, 'rev-parse', 'main');
  git(folder, 'bundle', 'create', '-q', bundle, 'main');
  git(folder, 'remote', 'set-url', 'origin', bundle);
  const { mirror } = await mirrorOf(folder);
  expect(await askGit(mirror, ['rev-parse', 'refs/remotes/origin/main'])).toBe(`${commit}\n`);
});

test('a remote that is a program is refused, and one that needs a login of its repository’s own is told', async () => {
  const { folder } = pushedWork();
  const ran = join(temporaryFolder(), 'ran');
  git(folder, 'remote', 'set-url', 'origin', `ext::touch ${ran}`);
  expect((await mirrorOf(folder)).mirror.origin).toMatchObject({ details: { reason: 'remote_is_program' } });
  git(folder, 'remote', 'set-url', 'origin', 'ssh://127.0.0.1:1/site');
  git(folder, 'config', 'core.sshCommand', `touch ${ran};`);
  expect((await mirrorOf(folder)).mirror.origin).toMatchObject({
    details: { reason: 'remote_needs_own_login' },
  });
  expect(existsSync(ran)).toBe(false);
});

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
  const { mirror } = await mirrorOf(folder);
  expect(mirror.origin).toMatchObject({ said: expect.stringContaining('Authentication failed') });
  expect(logins).toEqual([undefined, `Basic ${btoa('sam:key')}`]);
});
