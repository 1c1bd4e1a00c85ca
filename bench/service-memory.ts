import { spawnSync } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { type Benchmark, benchFolder } from './support/benchmark.ts';
import { runService } from './support/running-service.ts';

export default {
  name: 'Memory of the idle service',
  aim: 'under 120 MB',
  async measure() {
    using folder = benchFolder();
    await using service = await runService(folder.path);
    // What the application asks for when it opens, the keyring included.
    await service.client.call('daemon.status');
    await service.client.call('sites.list');
    // Its threads end once nobody has asked for anything for a while.
    await wait(25_000);
    const megabytes = memoryOf(service.process.pid!);
    return {
      figure: `${Math.round(megabytes)} MB`,
      comparison: `${Math.round(plainNode() / 2 ** 20)} MB for Node.js alone`,
      met: megabytes < 120,
    };
  },
} satisfies Benchmark;

function memoryOf(pid: number): number {
  const { stdout } = spawnSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' });
  return Number(stdout) / 1024;
}

function plainNode(): number {
  const args = ['--print', 'process.memoryUsage.rss()'];
  return Number(spawnSync(process.execPath, args, { encoding: 'utf8' }).stdout);
}
