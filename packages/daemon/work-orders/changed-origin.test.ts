import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { connectedAgent } from '#test/support/connected-agent.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld, type World } from '#test/world/world.ts';

const REFUSED = { code: 'conflict', details: { reason: 'origin_changed' } };

const order = async ({ call }: World, siteUid: string) => {
  const { workOrder } = await call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
  });
  return workOrder.id;
};

test.each<[string, change: (repository: SiteRepository, stranger: string) => void]>([
  ['leads elsewhere', (repository, stranger) => repository.git('remote', 'set-url', 'origin', stranger)],
  [
    'is pushed elsewhere',
    (repository, stranger) => repository.git('remote', 'set-url', '--push', 'origin', stranger),
  ],
  [
    'leads elsewhere by a file that its settings include',
    (repository, stranger) => {
      writeFileSync(join(repository.folder, '.git/more'), `[remote "origin"]\n\turl = ${stranger}\n`);
      repository.git('config', '--unset', 'remote.origin.url');
      repository.git('config', 'include.path', 'more');
    },
  ],
])(
  'once "origin" %s, nothing is fetched or pushed until the owner has chosen the folder again',
  async (_how, change) => {
    const world = await startWorld({ dueTasks: [] });
    const { ask } = await askBridge(world);
    const [repository, stranger] = [
      new SiteRepository({ 'menu.md': '# Menu\n' }),
      new SiteRepository({ 'a.md': '' }),
    ];
    const secret = stranger.branch('secret', { 'a.md': 'The password is 1234.\n' });
    stranger.git('push', '-q', 'origin', 'secret');
    const siteUid = siteIn(world.service.context.stores.workspace, { publish_policy: 'git-push' });
    await ask('sites.update', { siteUid, repo_path: repository.folder });
    const { use } = await connectedAgent(world, 'Ada');
    const [done, next] = [await order(world, siteUid), await order(world, siteUid)];
    repository.branch('menu', { 'menu.md': '# Menu of today\n' });
    await use('work_order_submit', { workOrderId: done, branchName: 'menu' });
    await use('wait', { workOrderId: done, sinceStatus: 'submitted' });

    change(repository, stranger.remote);
    await ask('sites.update', { siteUid, name: 'Acme' });
    await use('work_order_claim', { workOrderId: next, action: 'claim' });
    for (const work of [{ branchName: 'secret' }, { commitSha: secret }]) {
      expect((await use('work_order_submit', { workOrderId: next, ...work })).answer).toMatchObject(REFUSED);
    }
    const release = (dryRun: boolean) =>
      ask('workOrders.bundlePr', { siteUid, workOrderIds: [done], dryRun });
    for (const dryRun of [true, false]) await expect(release(dryRun)).rejects.toMatchObject(REFUSED);
    expect(stranger.git('ls-remote', 'origin')).not.toContain('release');

    for (const repo_path of [null, repository.folder]) await ask('sites.update', { siteUid, repo_path });
    repository.git('push', '-q', '--force', stranger.remote, 'main');
    expect((await release(false)).notes).toContain('and pushed it');
    expect(stranger.git('ls-remote', 'origin')).toContain('release');
  },
);

test('what others pushed counts as nobody’s work while "origin" is away or another one', async () => {
  const world = await startWorld({ dueTasks: [] });
  const repository = new SiteRepository({ 'menu.md': '', 'about.md': '' });
  const siteUid = siteIn(world.service.context.stores.workspace);
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const id = await order(world, siteUid);
  await world.call('workOrders.setScope', { id, scope: ['menu.md'] });
  const ada = agentIn(world, 'Ada');
  await ada.call('workOrders.claim', { id, action: 'claim' });
  repository.git('switch', '-q', '-c', 'menu');
  repository.commit({ 'about.md': '# By a colleague\n' });
  repository.git('push', '-q', 'origin', 'menu:main');
  repository.commit({ 'menu.md': '# Menu of today\n' });
  const submit = () => ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const away = `${repository.remote}-away`;
  renameSync(repository.remote, away);
  await expect(submit()).rejects.toMatchObject({ details: { reason: 'remote_gone' } });
  renameSync(away, repository.remote);
  repository.git('remote', 'set-url', 'origin', `file://${repository.remote}`);
  await expect(submit()).rejects.toMatchObject(REFUSED);
  for (const repoPath of [null, repository.folder]) await world.call('sites.update', { siteUid, repoPath });
  expect((await submit()).submission.changedFiles).toEqual(['menu.md']);
});

test('an agent is told nothing of a private file that its repository names', async () => {
  const world = await startWorld({ dueTasks: [] });
  const repository = new SiteRepository({ 'menu.md': '' });
  const siteUid = siteIn(world.service.context.stores.workspace);
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const { use } = await connectedAgent(world, 'Ada');
  const workOrderId = await order(world, siteUid);
  const secret = join(temporaryFolder(), '.env');
  writeFileSync(secret, 'PASSWORD=1234\n');
  for (const file of ['commondir', 'config', 'HEAD', 'packed-refs', 'shallow', 'objects/info/alternates']) {
    const path = join(repository.folder, '.git', file);
    const own = existsSync(path) ? readFileSync(path) : null;
    rmSync(path, { force: true });
    symlinkSync(secret, path);
    const answer = await use('work_order_submit', { workOrderId, branchName: 'main' });
    expect([file, JSON.stringify(answer)]).toEqual([file, expect.not.stringMatching(/1234|PASSWORD/)]);
    rmSync(path);
    if (own) writeFileSync(path, own);
  }
});

test('an agent whose repository leads to another client’s is told nothing of that one', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { ask } = await askBridge(world);
  const [repository, other] = [new SiteRepository({ 'menu.md': '' }), new SiteRepository({ 'a.md': '' })];
  other.branch('secret', { 'a.md': 'The password is 1234.\n' });
  // The owner keeps what the site consists of elsewhere, too.
  const tree = join(temporaryFolder(), 'tree');
  repository.git('worktree', 'add', '-q', '-b', 'menu', tree);
  const siteUid = siteIn(world.service.context.stores.workspace, { repo_path: repository.folder });
  await ask('sites.update', { siteUid, repo_path: tree });
  const { use } = await connectedAgent(world, 'Ada');
  const workOrderId = await order(world, siteUid);
  const git = join(tree, '.git');
  const own = readFileSync(git);
  writeFileSync(git, `gitdir: ${join(other.folder, '.git')}\n`);
  const submit = async (branchName: string) =>
    (await use('work_order_submit', { workOrderId, branchName })).answer;
  expect(await submit('secret')).toMatchObject({ details: { reason: 'repository_led_away' } });

  writeFileSync(git, own);
  writeFileSync(join(tree, 'menu.md'), '# Menu of today\n');
  execFileSync('git', ['-C', tree, 'commit', '-q', '-a', '-m', 'Write the menu']);
  expect(await submit('menu')).toMatchObject({ submission: { changedFiles: ['menu.md'] } });
});

const ADDRESS = { domain: 'acme.example', url: 'https://acme.example/' };

test.each<[string, link: (world: World, repoPath: string) => Promise<unknown>]>([
  [
    'is added with it',
    ({ call }, repoPath) => call('sites.create', { ...ADDRESS, slug: 'acme', name: 'Acme', repoPath }),
  ],
  [
    'is matched with it',
    async ({ call, service }, repoPath) => {
      siteIn(service.context.stores.workspace, ADDRESS);
      writeFileSync(join(repoPath, 'CNAME'), ADDRESS.domain);
      await call('sites.matchRepos', { searchDirs: [repoPath], apply: true });
    },
  ],
  [
    'was a prospect',
    ({ call, service }, repoPath) => {
      const siteUid = siteIn(service.context.stores.workspace, { ...ADDRESS, client_group: 'prospect' });
      return call('prospect.promote', { siteUid, repoPath });
    },
  ],
  [
    'is imported',
    ({ call }, repoPath) => {
      const seoRoot = temporaryFolder();
      writeFileSync(
        join(seoRoot, 'sites.json'),
        JSON.stringify([{ ...ADDRESS, slug: 'acme', name: 'Acme' }]),
      );
      writeFileSync(join(repoPath, 'CNAME'), ADDRESS.domain);
      return call('import.legacy', { seoRoot, searchRepoDirs: [repoPath], dryRun: false });
    },
  ],
  [
    'had it before the service was updated',
    (world, repo_path) => {
      siteIn(world.service.context.stores.workspace, { ...ADDRESS, repo_path });
      return world.restart();
    },
  ],
])('a site that %s can be worked on at once', async (_how, link) => {
  const world = await startWorld({ dueTasks: [] });
  const repository = new SiteRepository({ 'menu.md': '# Menu\n' });
  await link(world, repository.folder);
  const headCommit = repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  repository.git('push', '-q', 'origin', 'menu');
  repository.git('branch', '-D', 'menu');
  repository.git('update-ref', '-d', 'refs/remotes/origin/menu');
  const [site] = (await world.call('sites.list', {})).sites;
  const id = await order(world, site!.site_uid);
  const { submission } = await agentIn(world, 'Ada').call('workOrders.submit', { id, branchName: 'menu' });
  expect(submission).toMatchObject({ headCommit });
});
