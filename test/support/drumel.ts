import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import { waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { buildCli } from '../../scripts/build.ts';
import { LONGEST_MS } from './patience.ts';

export interface Finished {
  /** Null when a signal ended it. */
  code: number | null;
  stdout: string;
  stderr: string;
}

/** Runs the command-line program as people have it, bundled, until it ends. */
export async function drumel(...given: Parameters<typeof startDrumel>): Promise<Finished> {
  const { finished } = await startDrumel(...given);
  return finished;
}

/** The same, without waiting for its end. It ends with the test. */
export async function startDrumel(args: string[], env: NodeJS.ProcessEnv = {}, piped = '', program = '') {
  const child = spawn(process.execPath, [program || (await buildCli()), ...args], {
    stdio: 'pipe',
    env: { ...process.env, ...env },
  });
  child.stdin.end(piped);
  onTestFinished(() => void child.kill('SIGKILL'));
  const printed = Promise.all([text(child.stdout), text(child.stderr)]);
  const finished = once(child, 'close').then(async ([code]): Promise<Finished> => {
    const [stdout, stderr] = await printed;
    return { code, stdout, stderr };
  });
  return { child, finished };
}

export interface ServeProcess {
  child: ChildProcess;
  finished: Promise<Finished>;
  client: DaemonClient;
}

/** A service in a process of its own that answers. */
export async function serve(dataDir: string, ...args: string[]): Promise<ServeProcess> {
  const { child, finished } = await startDrumel(['serve', '--data-dir', dataDir, ...args]);
  const answer = await Promise.race([
    waitForDaemon({ dataDir }, { timeoutMs: LONGEST_MS, intervalMs: 10 }),
    finished.then(({ stderr }) => Promise.reject(new Error(stderr))),
  ]);
  if (answer?.pid !== child.pid) throw new Error('Another service answered, or none.');
  const client = new DaemonClient({ dataDir, timeoutMs: LONGEST_MS });
  onTestFinished(() => client.close());
  return { child, finished, client };
}
