import { spawnSync } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { type Benchmark, benchFolder } from './support/benchmark.ts';
import { memoryOf } from './support/memory-of.ts';
import { runService } from './support/running-service.ts';

export default {
  name: 'Memory of the idle service, with all its processes',
  aim: 'under 100 MB',
  async measure() {
    if (process.platform !== 'linux') return { figure: 'unknown', comparison: 'only on Linux', met: true };
    using folder = benchFolder();
    await using service = await runService(folder.path);
    // What the application asks for when it opens, the keyring included.
    await service.client.call('daemon.status');
    await service.client.call('sites.list');
    // Its threads end once nobody has asked for anything for a while, and some seconds later their memory is free.
    await wait(40_000);
    const megabytes = memoryOf(service.process.pid!);
    return {
      figure: `${Math.round(megabytes)} MB`,
      comparison: `${Math.round(plainNode() / 2 ** 20)} MB for Node.js alone`,
      met: megabytes < 100,
    };
  },
} satisfies Benchmark;

function plainNode(): number {
  const args = ['--print', 'process.memoryUsage.rss()'];
  return Number(spawnSync(process.execPath, args, { encoding: 'utf8' }).stdout);
}
