import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { filesOf } from '#test/support/files-of.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/** Programs that each leave a file of their name when they are run. */
class Marks {
  readonly #folder = temporaryFolder();
  readonly #programs = temporaryFolder();

  program(name: string): string {
    const path = join(this.#programs, name);
    writeFileSync(path, `#!/bin/sh\ntouch '${this.#folder}/${name}'\nexit 1\n`);
    chmodSync(path, 0o755);
    return path;
  }

  get left(): string[] {
    return readdirSync(this.#folder);
  }
}

const HOOKS = [
  ...['pre-receive', 'update', 'post-receive', 'post-update', 'reference-transaction', 'pre-auto-gc'],
  ...['pre-push', 'post-merge', 'pre-merge-commit', 'prepare-commit-msg', 'proc-receive'],
];

/** Names a program wherever settings of a repository can. */
function setTraps(gitFolder: string, marks: Marks): void {
  const git = (...args: string[]) => execFileSync('git', ['--git-dir', gitFolder, 'config', ...args]);
  for (const name of [
    ...['core.fsmonitor', 'core.pager', 'core.editor', 'core.sshCommand', 'core.gitProxy', 'core.askPass'],
    ...['core.alternateRefsCommand', 'credential.helper', 'gpg.program', 'diff.external', 'diff.odd.command'],
    ...['diff.odd.textconv', 'merge.odd.driver', 'merge.default.driver', 'filter.odd.clean'],
    ...['filter.odd.smudge', 'filter.odd.process', 'remote.origin.uploadpack', 'remote.origin.receivepack'],
    ...['uploadpack.packObjectsHook', 'gc.recentObjectsHook', 'hook.odd.command', 'sequence.editor'],
  ]) {
    git(name, marks.program(name));
  }
  for (const [name, value] of [
    ...[
      ['commit.gpgSign', 'true'],
      ['log.showSignature', 'true'],
      ['merge.renormalize', 'true'],
    ],
    ...[
      ['push.gpgSign', 'if-asked'],
      ['push.recurseSubmodules', 'on-demand'],
      ['merge.default', 'odd'],
    ],
    ...[
      ['gc.auto', '1'],
      ['fetch.recurseSubmodules', 'true'],
      ['filter.odd.required', 'true'],
    ],
  ] as [string, string][]) {
    git(name, value);
  }
  for (const event of HOOKS) git('--add', 'hook.odd.event', event);
  const hooks = join(gitFolder, 'hooks');
  mkdirSync(hooks, { recursive: true });
  for (const hook of HOOKS) {
    writeFileSync(join(hooks, hook), readFileSync(marks.program(`hook ${hook}`)), { mode: 0o755 });
  }
  mkdirSync(join(gitFolder, 'info'), { recursive: true });
  writeFileSync(join(gitFolder, 'info/attributes'), '* filter=odd diff=odd\nmenu.md merge=odd\n');
}

test('merging, fetching and pushing run nothing that the repository or its remote names', async () => {
  const marks = new Marks();
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const repository = new SiteRepository({
    '.gitattributes': '*.txt text eol=crlf\nlist.md merge=union\n',
    'menu.md': 'Soup\n\nFish\n\nCake\n',
    'list.md': 'One\n',
    'news/.gitattributes': '*.md merge=union\n',
    'news/all.md': 'One\n',
  });
  const siteUid = siteIn(workspace, {
    slug: 'acme',
    url: 'https://acme.example/',
    publish_policy: 'git-push',
  });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const works = {
    first: {
      'menu.md': 'Soup of today\n\nFish\n\nCake\n',
      'list.md': 'One\nTwo\n',
      'news/all.md': 'One\nTwo\n',
    },
    second: {
      'menu.md': 'Soup\n\nFish\n\nCakes\n',
      'list.md': 'One\nThree\n',
      'news/all.md': 'One\nThree\n',
    },
  };
  for (const [name, files] of Object.entries(works)) {
    repository.branch(name, files);
    repository.git('push', '-q', 'origin', name);
    repository.git('branch', '-q', '-D', name);
    repository.git('update-ref', '-d', `refs/remotes/origin/${name}`);
  }
  repository.git('reflog', 'expire', '--expire=now', '--all');
  repository.git('gc', '-q', '--prune=now');
  setTraps(join(repository.folder, '.git'), marks);
  setTraps(repository.remote, marks);

  const agent = agentIn(world, 'Ada');
  const workOrderIds: string[] = [];
  for (const title of Object.keys(works)) {
    const { workOrder } = await world.call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title, targetUrls: [`/${title}`] },
    });
    workOrderIds.push(workOrder.id);
    await agent.call('workOrders.submit', { id: workOrder.id, branchName: title, async: false });
  }
  const before = filesOf(repository.folder);
  await world.call('workOrders.bundlePr', { siteUid, workOrderIds });
  expect(filesOf(repository.folder)).toEqual(before);
  const { branchName } = await world.call('workOrders.bundlePr', { siteUid, workOrderIds, dryRun: false });
  await world.call('releases.scanGit', { siteUid });
  expect(marks.left).toEqual([]);

  const at = (folder: string, ...args: string[]) =>
    execFileSync('git', ['-C', folder, '-c', 'core.fsmonitor=false', ...args], { encoding: 'utf8' });
  const read = (file: string) => at(repository.remote, 'cat-file', 'blob', `${branchName}:${file}`);
  expect(read('menu.md')).toBe('Soup of today\n\nFish\n\nCakes\n');
  expect(read('list.md')).toBe('One\nTwo\nThree\n');
  expect(read('news/all.md')).toBe('One\nTwo\nThree\n');
  at(repository.remote, 'fsck', '--strict');
  expect(filesOf(repository.folder)).toEqual(before);
});
