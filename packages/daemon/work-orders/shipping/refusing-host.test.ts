import { execFileSync, spawn } from 'node:child_process';
import { existsSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { basename, dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const programs = execFileSync('git', ['--exec-path'], { encoding: 'utf8' }).trim();

/** Serves a repository as a code host does, with its hooks. */
async function serve(folder: string): Promise<string> {
  const finder = createServer().listen(0, '127.0.0.1');
  await expect.poll(() => finder.listening).toBe(true);
  const { port } = finder.address() as { port: number };
  await new Promise((resolve) => finder.close(resolve));
  const server = spawn(
    join(programs, 'git-daemon'),
    [
      ...['--listen=127.0.0.1', `--port=${port}`, '--export-all', '--enable=receive-pack'],
      ...[`--base-path=${dirname(folder)}`, folder],
    ],
    { stdio: 'ignore' },
  );
  onTestFinished(() => void server.kill());
  const address = `git://127.0.0.1:${port}/${basename(folder)}`;
  await vi.waitFor(() => execFileSync('git', ['ls-remote', address], { stdio: 'ignore' }), LONGEST_MS);
  return address;
}

test.runIf(process.platform !== 'win32' && existsSync(join(programs, 'git-daemon')))(
  'a host that refuses a release is quoted, and files that only Git LFS can send are named',
  async () => {
    const world = await startWorld({ dueTasks: [] });
    const repository = new SiteRepository({ 'menu.md': '# Menu\n' });
    repository.git('remote', 'set-url', 'origin', await serve(repository.remote));
    const siteUid = siteIn(world.service.context.stores.workspace, { publish_policy: 'git-push' });
    await world.call('sites.update', { siteUid, repoPath: repository.folder });
    const { workOrder } = await world.call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
    });
    const commit = repository.branch('menu', {
      'menu.md': '# Menu of today\n',
      'soup.jpg': 'version https://git-lfs.github.com/spec/v1\noid sha256:0\nsize 1\n',
    });
    await agentIn(world, 'Ada').call('workOrders.submit', {
      ...{ id: workOrder.id, branchName: 'menu', async: false },
    });
    const ship = () =>
      world.call('workOrders.bundlePr', { siteUid, workOrderIds: [workOrder.id], dryRun: false });

    const hook = join(repository.remote, 'hooks/pre-receive');
    const words = String.raw`-----\n\033[31mCommits must be\033[0m signed.\007\n\n  See the rules.`;
    for (const [says, quoted] of [
      [words, '“Commits must be signed. See the rules.”'],
      ['', '“pre-receive hook declined”'],
    ] as const) {
      writeFileSync(hook, `#!/bin/sh\nprintf '%b' '${says}' >&2\nexit 1\n`, { mode: 0o755 });
      await expect(ship()).rejects.toMatchObject({ message: expect.stringContaining(quoted) });
    }
    writeFileSync(hook, '#!/bin/sh\n');
    const { notes } = await ship();
    expect(notes).toContain(`lack them: soup.jpg. \`git lfs push origin ${commit}\``);
  },
);
