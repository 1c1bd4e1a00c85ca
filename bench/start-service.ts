import { spawnSync } from 'node:child_process';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';
import { runService } from './support/running-service.ts';

export default {
  name: 'Start the service, until it answers',
  aim: 'under 400 ms',
  async measure() {
    using folder = benchFolder();
    const start = async () => {
      await using service = await runService(folder.path);
      return service.startMs;
    };
    // The first start creates the workspace.
    await start();
    const { ours, plain } = await compare(start, () =>
      timed(() => spawnSync(process.execPath, ['--eval', ''])),
    );
    return {
      figure: milliseconds(ours),
      comparison: `${milliseconds(plain)} to start and end Node.js alone`,
      met: ours < 400,
    };
  },
} satisfies Benchmark;
