import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { JobHelpers, JobProgress } from '#daemon/jobs/job.ts';
import { buildsDirOf } from '#engine/site-data/builds-dir.ts';
import { deleteLeftBuilds } from '#engine/site-data/site-files.ts';
import { getSite, updateSiteRepo } from '#engine/storage/workspace/sites.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { openWorkspace } from '#test/support/open-workspace.ts';
import { pretendEnv, pretendPlatform } from '#test/support/pretend.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { buildLocally } from './build-locally.ts';

afterEach(() => vi.unstubAllEnvs());

const SETTINGS: SiteVerificationSettings = {
  ...{ siteUid: '', localBuild: true, scripts: ['check'], timeoutMs: 200_000, envAllowlist: [] },
  ...{ baseBranch: null, ciProvider: null, ciRepo: null, ciChecks: [], updatedAt: null },
};

/** Builds what a branch holds, in a site whose package file has the given scripts. */
async function build(
  scripts: Record<string, string>,
  change: ConstructorParameters<typeof SiteRepository>[0],
  {
    settings = {},
    prepare,
    afterwards,
    meanwhile,
  }: { settings?: object } & Partial<
    Record<'prepare' | 'afterwards' | 'meanwhile', (repository: SiteRepository) => void>
  > = {},
) {
  const stores = await openWorkspace();
  const repository = new SiteRepository({ 'package.json': JSON.stringify({ scripts }), 'index.html': '' });
  prepare?.(repository);
  const siteUid = siteIn(stores.workspace);
  updateSiteRepo(stores.workspace, siteUid, { repoPath: repository.folder });
  const commits = {
    mirror: { folder: repository.folder, env: {} },
    base: repository.git('rev-parse', 'main'),
    pushed: repository.git('rev-parse', 'main'),
    head: repository.branch('work', change),
  };
  afterwards?.(repository);
  const removals: Promise<number>[] = [];
  const helpers = {
    service: { stores },
    jobId: 'job',
    signal: new AbortController().signal,
    // Another site may be removed in the meantime.
    progress: ({ label }: JobProgress) => {
      if (label?.includes('"build"')) meanwhile?.(repository);
      removals.push(deleteLeftBuilds(stores.layout, new Set(['job'])));
    },
    safePoint: () => {},
  } as unknown as JobHelpers;
  const site = getSite(stores.workspace, siteUid)!;
  const built = await buildLocally(site, { ...SETTINGS, ...settings }, commits, helpers);
  expect((await Promise.all(removals)).filter((count) => count > 0)).toEqual([]);
  expect(readdirSync(buildsDirOf(stores.layout))).toEqual([]);
  return { ...built, dataDir: stores.layout.root };
}

const hasSandbox = (() => {
  try {
    execFileSync('bwrap', ['--unshare-all', '--ro-bind', '/', '/', 'true'], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
})();

test.runIf(hasSandbox)(
  'a build reaches neither the network nor anything of the owner’s (needs bubblewrap)',
  async () => {
    const secret = join(homedir(), `.drumel-test-${process.pid}`);
    writeFileSync(secret, 'secret');
    const server = createServer((socket) => socket.destroy()).listen(0, '127.0.0.1');
    await once(server, 'listening');
    vi.stubEnv('DEPLOY_TOKEN', 'secret');
    vi.stubEnv('PUBLIC_NAME', 'Acme');
    try {
      const probe = `
import { existsSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
const found = [${JSON.stringify(secret)}, '/run/user', '/run/dbus', '/var/tmp'].filter(existsSync);
const outside = ['/etc/x', '/usr/x', '/var/tmp/x'].filter((path) => {
  try { writeFileSync(path, ''); return true; } catch { return false; }
});
writeFileSync('built.txt', '');
const socket = connect(${(server.address() as AddressInfo).port}, '127.0.0.1');
socket.on('connect', () => console.log('connected'));
socket.on('error', () => console.log(JSON.stringify({ found, outside, token: process.env.DEPLOY_TOKEN, name: process.env.PUBLIC_NAME })));`;
      const { outcome, evidence } = await build(
        { check: 'node probe.mjs' },
        { 'probe.mjs': probe, '.npmrc': 'script-shell=/bin/true' },
        { settings: { envAllowlist: ['DEPLOY_TOKEN', 'PUBLIC_NAME'] } },
      );
      expect([outcome, evidence?.outputSnippet]).toEqual([
        'passed',
        JSON.stringify({ found: [], outside: [], name: 'Acme' }),
      ]);
      expect(evidence).toMatchObject({ networkIsolated: true, filesystemSandboxed: true });
      expect(evidence?.envKeys).not.toContain('DEPLOY_TOKEN');
    } finally {
      rmSync(secret);
      server.close();
    }
  },
);

/** Writes packages into a folder, which git ignores from then on. */
function install(folder: string, files: Record<string, string>): void {
  const ignored = join(folder, '.git/info/exclude');
  if (existsSync(ignored)) writeFileSync(ignored, 'node_modules');
  for (const [path, text] of Object.entries(files)) {
    const file = join(folder, 'node_modules', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
}

test.runIf(hasSandbox)('links in the place of packages show a build nothing (needs bubblewrap)', async () => {
  const owner = temporaryFolder();
  install(owner, { '.cache/left/index.js': 'secret', 'left/index.js': 'left', '@acme/ui/index.js': 'ui' });
  const others = join(owner, 'node_modules');
  cpSync(others, `${others}.nosync`, { recursive: true });
  const onlyLinks = temporaryFolder();
  symlinkSync('secret', join(onlyLinks, 'secret'));
  const all = 'cat $(find -L node_modules -type f); ls -lR node_modules';
  const linked = (path: string, target: string) => (repository: SiteRepository) => {
    const link = join(repository.folder, 'node_modules', path);
    rmSync(link, { recursive: true, force: true });
    symlinkSync(target, link);
  };
  for (const [path, target, outcome] of [
    ['', join(others, '.cache'), 'not_checked'],
    ['left', join(others, '.cache/left'), 'not_checked'],
    ['@acme', join(others, '.cache'), 'not_checked'],
    ['.package-lock.json', join(others, '.cache/left/index.js'), 'not_checked'],
    // Whether something is there is nothing that it may learn, either.
    ['left', '/nowhere', 'not_checked'],
    ['', onlyLinks, 'not_checked'],
    ['', others, 'passed'],
    // As on Macs whose iCloud is to leave the packages alone.
    ['', `${others}.nosync`, 'passed'],
  ] as const) {
    const prepare = (repository: SiteRepository) => {
      install(repository.folder, { 'left/index.js': 'left', '@acme/ui/index.js': 'ui' });
      if (path.startsWith('.')) install(repository.folder, { [path]: '{}' });
    };
    const options = { prepare, settings: { scripts: ['check', 'build'] } };
    const link = linked(path, target);
    const between = await build({ check: 'true', build: all }, { a: '' }, { ...options, meanwhile: link });
    expect([path, target, between.outcome]).toEqual([path, target, outcome]);
    // One that is there from the start is a link in the sandbox, too, unless it stands for all packages.
    const before =
      path === '' &&
      (await build({ check: 'true', build: all }, { a: '' }, { ...options, afterwards: link }));
    expect(JSON.stringify([before, between])).not.toContain('secret');
    if (outcome === 'passed') expect(between.evidence?.outputSnippet).toMatch(/^(leftui|uileft)/);
  }
  // More than can be mounted one by one.
  const prepare = ({ folder }: SiteRepository) => {
    mkdirSync(join(folder, 'ui'));
    for (let count = 0; count < 3_000; count += 1)
      mkdirSync(join(folder, `node_modules/${count}`), { recursive: true });
    symlinkSync(others, join(folder, 'ui/node_modules'));
  };
  const many = await build(
    { check: 'cat ui/node_modules/.cache/left/index.js' },
    { 'ui/package.json': '{}' },
    { prepare },
  );
  expect(many).toMatchObject({ outcome: 'not_checked', evidence: null });
});

test.runIf(hasSandbox)(
  'a script leaves nothing that the next one’s sandbox trips over (needs bubblewrap)',
  async () => {
    const outside = temporaryFolder();
    const prepare = ({ folder }: SiteRepository) =>
      install(folder, { 'left/index.js': 'left', '.package-lock.json': '{}' });
    for (const check of [
      `ln -s /oldroot${outside} node_modules`,
      `mkdir node_modules; ln -s /oldroot${outside}/new node_modules/left; ln -s ../new node_modules/.package-lock.json`,
      'touch node_modules',
    ]) {
      const scripts = { check: `mv node_modules old; ${check}`, build: 'cat node_modules/left/index.js' };
      const built = await build(scripts, { a: '' }, { prepare, settings: { scripts: ['check', 'build'] } });
      expect(built).toMatchObject({ outcome: 'passed', evidence: { outputSnippet: 'left' } });
      expect(readdirSync(outside)).toEqual([]);
    }
  },
);

test('a build has long files whole', async () => {
  const film = `${'x'.repeat(21_000_000)}end`;
  const check = 'tail -c 4 film.mov; wc -c < film.mov; ls -l film.mov | cut -c 1-10';
  const { evidence } = await build({ check }, { 'film.mov': film, 'index.html': 'Film' });
  expect(evidence?.outputSnippet).toBe('xend21000003\n-rw-------');
});

test('a build leaves no folder behind, however deep it made them and whomever it shut out', async () => {
  const nest = `
import { chmodSync, mkdirSync } from 'node:fs';
mkdirSync('closed/in/it', { recursive: true });
for (const folder of ['closed/in/it', 'closed/in', 'closed']) chmodSync(folder, 0);
for (let depth = 0; depth < 30; depth += 1) {
  mkdirSync('x'.repeat(200));
  process.chdir('x'.repeat(200));
}
chmodSync('..', 0o500);
chmodSync('.', 0);`;
  expect(await build({ check: 'node nest.mjs' }, { 'nest.mjs': nest })).toMatchObject({ outcome: 'passed' });
});

test('without a sandbox, packages lie in the site’s own folder, and its other parts are the submitted ones', async ({
  skip,
}) => {
  skip(process.platform === 'win32', 'needs a shell script that stands in for git');
  // Not the git that belongs to Apple's tools.
  const programs = temporaryFolder();
  writeFileSync(join(programs, 'git'), `#!/bin/sh\nPATH=\${PATH#*:} exec git "$@"\n`, { mode: 0o755 });
  pretendEnv({ TMPDIR: temporaryFolder(), PATH: `${programs}:${process.env.PATH}` });
  const prepare = (repository: SiteRepository) => {
    const { folder } = repository;
    repository.commit({ 'ui/package.json': '{}', 'ui/index.js': '"old"' });
    install(folder, {
      'left/index.js': 'module.exports = __filename',
      '.cache/a': '',
      '@acme/b/index.js': '',
    });
    install(join(folder, 'ui'), { 'left/index.js': 'module.exports = __filename' });
    // As Windows has them.
    symlinkSync(join(folder, 'ui'), join(folder, 'node_modules/@acme/ui'));
  };
  const show = `console.log(fs.readdirSync('node_modules').join(), [require('left'), ...require('@acme/ui')]
    .map((file) => path.relative('', file)).join())`;
  const ui = { 'ui/index.js': 'module.exports = [__filename, require("left")]' };
  // The second has no sandbox either, and stands for all that don't copy.
  for (const platform of ['darwin', 'freebsd'] as const) {
    pretendPlatform(platform);
    const { outcome, evidence } = await build({ check: `node -e "${show}"` }, ui, { prepare });
    expect([outcome, evidence?.outputSnippet]).toEqual([
      'passed',
      '@acme,left node_modules/left/index.js,ui/index.js,ui/node_modules/left/index.js',
    ]);
  }
});

test('a change can’t make its own check succeed, and one that never ends is stopped', async () => {
  const scripts = { check: 'npm run test', test: 'node tests/all.mjs' };
  const prepare = (repository: SiteRepository) =>
    repository.commit({
      'tests/all.mjs': `import { readFileSync } from 'node:fs'; if (readFileSync('index.html', 'utf8')) throw 1;`,
    });
  const cheats = {
    'index.html': 'wrong',
    'package.json': JSON.stringify({ scripts: { check: 'exit 0', test: 'exit 0' } }),
    tests: { linksTo: '/tmp' },
  };
  expect(await build(scripts, cheats, { prepare })).toMatchObject({ outcome: 'failed' });
  // The file is replaced for the build, so it would succeed.
  for (const broken of [null, '{', '[1]']) {
    expect(await build({ check: 'true' }, { 'package.json': broken })).toMatchObject({ outcome: 'failed' });
  }
  const endless = await build(
    { check: 'test ! -e a.txt || (sleep 600 & sleep 600)' },
    { 'a.txt': '' },
    { settings: { timeoutMs: 4_000 } },
  );
  expect(endless).toMatchObject({
    outcome: 'failed',
    evidence: { scripts: [{ timedOut: true, exitCode: null }] },
  });
});

test('where the work changes a program that the build runs, it is not known whether the new one works', async () => {
  const prepare = (repository: SiteRepository) =>
    repository.commit({
      'build.mjs': `import { title } from './src/title.mjs'; if (title === '') throw 1;`,
      'src/title.mjs': `export const title = 'Taps';`,
      'tools/pack.sh': 'true',
    });
  const right = { 'src/title.mjs': `export const title = 'Drains';` };
  const wrong = { 'src/title.mjs': `export const title = '';` };
  for (const [check, change, outcome, program] of [
    ['node build.mjs', { 'build.mjs': 'throw 1' }, 'not_checked', 'build.mjs'],
    ['npm run all && true', { 'build.mjs': 'throw 1', ...right }, 'not_checked', 'build.mjs'],
    [
      'node build.mjs',
      { 'package.json': '{"scripts": {"check": "node gone.mjs"}}' },
      'not_checked',
      'package.json',
    ],
    ['node build.mjs; sh ./tools/pack.sh --all', { 'tools/pack.sh': null }, 'not_checked', 'tools/pack.sh'],
    // What it imports is built as the work has it.
    ['node build.mjs', right, 'passed', null],
    ['node build.mjs', { 'build.mjs': '', ...wrong }, 'failed', null],
  ] as const) {
    const { reason, ...built } = await build({ check, all: 'node ./build.mjs --all' }, change, { prepare });
    expect([check, built.outcome, reason]).toEqual([
      ...[check, outcome],
      program &&
        `The script "check" ran with ${program} as it was before. Whether the new one works is not known.`,
    ]);
  }
});

test('what can’t be run here is not checked, and says why', async () => {
  const withLeft = (scripts: object) => ({
    'package.json': JSON.stringify({ scripts, dependencies: { left: '1' } }),
  });
  const needs = withLeft({ check: 'true' });
  // An agent could learn which files the owner has.
  const probe = {
    'package.json': JSON.stringify({ dependencies: { [`${'../'.repeat(20)}etc/hosts`]: '1' } }),
  };
  // So npm marks what only another kind of computer needs.
  const fsevents = { version: '2.3.3', extraneous: true };
  const lock = (version: string) =>
    JSON.stringify({ packages: { 'node_modules/left': { version }, 'node_modules/fsevents': fsevents } });
  const inArchives = ({ folder }: SiteRepository) => writeFileSync(join(folder, '.pnp.cjs'), '');
  const behindLink = ({ folder }: SiteRepository) =>
    symlinkSync(temporaryFolder(), join(folder, 'node_modules'));
  const installLeft = ({ folder }: SiteRepository) =>
    install(folder, {
      'left/index.js': 'module.exports = 1;',
      '.package-lock.json': lock('1.0.0').replace('fsevents', 'other'),
    });
  for (const [scripts, change, afterwards, reason] of [
    [{ build: 'true' }, { a: '' }, undefined, 'The site\'s package file has no script "check".'],
    [{ check: 'npx tool' }, { a: '' }, undefined, 'The script "check" would download a program'],
    [{ check: 'npm run all', all: 'pnpm dlx tool' }, { a: '' }, undefined, 'would download a program'],
    [{ check: 'true' }, needs, undefined, "The repository's packages are not installed."],
    [{ check: 'true' }, needs, inArchives, "Plug'n'Play"],
    [{ check: 'true' }, needs, behindLink, 'a link to a folder of another name'],
    [{ check: 'true' }, probe, installLeft, 'lacks packages that the change needs: ../'],
    [
      { check: 'true' },
      { ...needs, 'package-lock.json': lock('2.0.0') },
      installLeft,
      'other versions installed',
    ],
  ] as const) {
    const built = await build(scripts, change, afterwards && { afterwards });
    expect(built).toMatchObject({ outcome: 'not_checked', reason: expect.stringContaining(reason) });
  }
  // An agent may have left anything there.
  const installBesidePipe = (repository: SiteRepository) => {
    installLeft(repository);
    if (process.platform !== 'win32') execFileSync('mkfifo', [join(repository.folder, 'yarn.lock')]);
  };
  const script = { check: "node -e \"require('left'); require('fs').mkdirSync('node_modules/.vite-temp')\"" };
  const sound = { ...withLeft(script), 'package-lock.json': lock('1.0.0') };
  expect(await build(script, sound, { afterwards: installBesidePipe })).toMatchObject({ outcome: 'passed' });
  // Git for Windows writes other line ends. A link would tell whether a private file has the same text.
  const withLock = { ...needs, 'yarn.lock': 'left:\n  1\n' };
  const elsewhere = temporaryFolder();
  writeFileSync(join(elsewhere, 'private'), withLock['yarn.lock']);
  for (const [put, outcome] of [
    [(path: string) => writeFileSync(path, 'left:\r\n  1\r\n'), 'passed'],
    [(path: string) => symlinkSync(join(elsewhere, 'private'), path), 'not_checked'],
  ] as const) {
    const afterwards = (repository: SiteRepository) => {
      installLeft(repository);
      put(join(repository.folder, 'yarn.lock'));
    };
    expect(await build({ check: 'true' }, withLock, { afterwards })).toMatchObject({ outcome });
  }
  // The change would check itself.
  const left = { 'index.js': `require('fs').writeFileSync('fooled', '')`, 'package.json': '{}' };
  const brought = Object.fromEntries(
    ['node_modules', 'src/node_modules', 'src/Node_Modules'].flatMap((packages) =>
      Object.entries(left).map(([file, text]) => [`${packages}/left/${file}`, text]),
    ),
  );
  const honest = {
    check: `cd src && node -e "if (require('left') !== 1 || require('fs').existsSync('fooled')) throw 1"`,
  };
  const change = { ...sound, ...withLeft(honest), ...brought, 'src/a.txt': '' };
  expect(await build(honest, change, { afterwards: installLeft })).toMatchObject({ outcome: 'passed' });
  expect(existsSync('/tmp/site')).toBe(false);
});

test('a script isn’t run that calls what the service doesn’t find', async ({ skip }) => {
  const folders = process.env.PATH!.split(delimiter);
  const program = ['bun', 'yarn', 'pnpm'].find(
    (name) => !folders.some((each) => existsSync(join(each, name))),
  );
  if (!program) return skip('needs a package manager that isn’t installed');
  expect(await build({ check: `${program} run all`, all: 'true' }, { a: '' })).toMatchObject({
    ...{ outcome: 'not_checked', reason: expect.stringContaining(`calls ${program}`) },
  });
});

test('a build that fails may only lack files that the repository keeps elsewhere', async () => {
  const picture = { 'src/.gitattributes': '# Pictures\n*.jpg filter=lfs diff=lfs merge=lfs -text\n' };
  const theme = { '.gitmodules': '[submodule "theme"]\n\tpath = theme\n\turl = ../theme\n' };
  for (const [files, where] of [
    [picture, 'Git LFS'],
    [theme, 'submodules'],
  ] as const) {
    const prepare = (repository: SiteRepository) => void repository.commit(files);
    const scripts = { check: 'exit 1', build: 'true' };
    const settings = { scripts: ['check', 'build'] };
    expect(await build(scripts, { 'a.txt': '' }, { prepare, settings })).toMatchObject({
      outcome: 'not_checked',
      reason: expect.stringContaining(where),
    });
    expect(await build({ check: 'true' }, { 'a.txt': '' }, { prepare })).toMatchObject({ outcome: 'passed' });
    // A change can't excuse its own failure.
    const failsNow = { check: `node -e "if (require('fs').existsSync('wrong')) throw 1"` };
    expect(await build(failsNow, { ...files, wrong: '' })).toMatchObject({ outcome: 'failed' });
  }
});

test('a change answers only for what fails since', async () => {
  const check = 'test ! -e offline';
  const page = 'test ! -e wrong';
  for (const [scripts, before, change, outcomes] of [
    [{ check, build: page }, 'offline', 'right', ['not_checked', 'passed']],
    // What was wrong with one script doesn't hide what the change does to the next.
    [{ check, build: page }, 'offline', 'wrong', ['not_checked', 'failed']],
    [{ check: page, build: check }, 'online', 'wrong', ['failed', 'passed']],
  ] as const) {
    const prepare = (repository: SiteRepository) => void repository.commit({ [before]: '' });
    const settings = { scripts: ['check', 'build'] };
    const { outcome, reason, evidence } = await build(scripts, { [change]: '' }, { prepare, settings });
    expect(evidence?.scripts.map((script) => script.outcome)).toEqual(outcomes);
    expect(outcome).toBe(change === 'wrong' ? 'failed' : 'not_checked');
    if (outcome === 'not_checked') expect(reason).toContain('without the change either');
  }
});
