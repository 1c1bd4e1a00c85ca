import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { encodeFrame } from '#engine/socket/wire-messages.ts';
import { type Benchmark, benchFolder, compare, median, microseconds } from './support/benchmark.ts';
import { onOneProcessor } from './support/one-processor.ts';
import { runService } from './support/running-service.ts';

const CALLS = 2000;

export default {
  name: 'Ask the service for a sign of life',
  aim: 'under twice the time of a bare echo',
  async measure() {
    using folder = benchFolder();
    using _processor = onOneProcessor();
    await using service = await runService(folder.path);
    await using echo = await runEcho(join(folder.path, 'echo.sock'));
    const { ours, plain } = await compare(
      () => medianCall(() => service.client.ping()),
      () => medianCall(echo.exchange),
    );
    return {
      figure: microseconds(ours),
      comparison: `${microseconds(plain)} for a line and its echo over a Unix socket`,
      met: ours < 2 * plain,
    };
  },
} satisfies Benchmark;

async function medianCall(call: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let count = 0; count < CALLS; count += 1) {
    const start = performance.now();
    await call();
    times.push(performance.now() - start);
  }
  return median(times);
}

/** The least that answers over a socket from another process: it sends back what it gets. */
async function runEcho(socketPath: string) {
  const script = `
    import { createServer } from 'node:net';
    createServer((socket) => socket.pipe(socket)).listen(process.argv[1], () => console.log('ready'));`;
  const child = spawn(process.execPath, ['--input-type=module', '--eval', script, socketPath], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(child.stdout, 'data');
  const socket = connect(socketPath);
  await once(socket, 'connect');
  const { line } = encodeFrame({ type: 'request', id: 1, method: 'daemon.ping' });
  let heard = () => {};
  socket.on('data', () => heard());
  return {
    exchange: () =>
      new Promise<void>((resolve) => {
        heard = resolve;
        socket.write(line);
      }),
    async [Symbol.asyncDispose]() {
      socket.destroy();
      child.kill();
      await once(child, 'exit');
    },
  };
}
