import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { buildCli } from '../../scripts/build.ts';

export interface BenchService extends AsyncDisposable {
  process: ChildProcess;
  client: DaemonClient;
  /** From the start of its process to its first answer. */
  startMs: number;
}

/** The service as people run it: bundled, in a process of its own. */
export async function runService(dataDir: string): Promise<BenchService> {
  const entry = await buildCli();
  const started = performance.now();
  const service = spawn(process.execPath, [entry, 'serve', '--data-dir', dataDir, '--launched-by', 'app'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { MALLOC_ARENA_MAX: '2', ...process.env },
  });
  if (!(await waitForDaemon({ dataDir }, { intervalMs: 1 }))) throw new Error('The service did not start.');
  const startMs = performance.now() - started;
  const client = new DaemonClient({ dataDir });
  await client.ping();
  return {
    process: service,
    client,
    startMs,
    async [Symbol.asyncDispose]() {
      client.close();
      service.kill();
      await once(service, 'exit');
    },
  };
}
