import { once } from 'node:events';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { standInService } from '#test/support/stand-in-service.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { isProcessAlive, pingDaemon, waitForDaemon, waitForDaemonExit } from './await-daemon.ts';
import { type DaemonSpawnOptions, spawnDetachedDaemon } from './spawn-daemon.ts';

function options(more: Partial<DaemonSpawnOptions> = {}): DaemonSpawnOptions {
  return {
    runtimeExecutable: process.execPath,
    cliEntryPath: join(import.meta.dirname, '../../../test/support/stand-in-cli.ts'),
    dataDir: temporaryFolder(),
    launchedBy: 'app',
    env: {},
    ...more,
  };
}

test('a started service answers until it ends, and prints into its own log', async () => {
  const start = options({ mcpPort: 43288 });
  const { dataDir } = start;
  const { pid, child, consoleLogPath } = await spawnDetachedDaemon(start);
  onTestFinished(() => void child.kill());
  expect(await waitForDaemon(start, { timeoutMs: 60_000, intervalMs: 10 })).toMatchObject({ pid });
  expect(consoleLogPath).toBe(join(dataDir, 'logs/serve-console.log'));
  expect(statSync(consoleLogPath).mode & 0o777).toBe(0o600);
  const [first, printed] = readFileSync(consoleLogPath, 'utf8').split('\n');
  expect(first).toMatch(/^\[\d{4}-.*\.\d{3}Z\] starting drumel serve \(launched by app\)$/);
  expect(JSON.parse(printed!)).toEqual([
    ...['production', 'serve', '--data-dir', dataDir, '--launched-by', 'app', '--mcp-port', '43288'],
  ]);

  expect(await waitForDaemonExit(start, pid, { timeoutMs: 0 })).toBe(false);
  child.kill();
  expect(await waitForDaemonExit(start, pid, { timeoutMs: 60_000, intervalMs: 10 })).toBe(true);
  expect(isProcessAlive(pid)).toBe(false);
  expect(await pingDaemon(start)).toBeNull();
});

test('the environment’s own mode and an explicit socket are kept, and the log starts afresh', async () => {
  const socketPath = join(temporaryFolder(), 's');
  const start = options({ socketPath, env: { NODE_ENV: 'test', STAND_IN_EXIT_CODE: '3' } });
  const { dataDir } = start;
  for (const _time of [1, 2]) {
    const { child, consoleLogPath } = await spawnDetachedDaemon(start);
    expect(await once(child, 'exit')).toEqual([3, null]);
    const lines = readFileSync(consoleLogPath, 'utf8').split('\n');
    expect(JSON.parse(lines[1]!)).toEqual([
      ...['test', 'serve', '--data-dir', dataDir, '--launched-by', 'app', '--socket', socketPath],
    ]);
    expect(lines).toHaveLength(4);
  }
});

test.each([
  ['none/node', 'was not found on the PATH of the current login.'],
  [import.meta.dirname, `permission denied running "${import.meta.dirname}".`],
])('%s starts nothing and says why', async (runtimeExecutable, reason) => {
  const start = options({ runtimeExecutable });
  await expect(spawnDetachedDaemon(start)).rejects.toMatchObject({
    code: 'provider_unavailable',
    message: expect.stringMatching(/^Could not start the Drumel background service: /),
  });
  await expect(spawnDetachedDaemon(start)).rejects.toThrow(reason);
  expect(readFileSync(join(start.dataDir, 'logs/serve-console.log'), 'utf8').split('\n')).toHaveLength(2);
});

test.runIf(process.platform === 'linux')('a full drive is told of in plain words', async () => {
  await expect(spawnDetachedDaemon(options({ consoleLogPath: '/dev/full' }))).rejects.toThrow(
    'Could not start the Drumel background service: The drive holding the workspace is full. Free up disk space',
  );
});

test('a service that refuses us is still running, and whoever waits for one may stop waiting', async () => {
  const refusing = await standInService(undefined, { accept: (connection) => connection.destroy() });
  await expect(pingDaemon(refusing)).rejects.toMatchObject({ refusal: 'refused' });
  expect(await waitForDaemonExit(refusing, null, { timeoutMs: 30, intervalMs: 10 })).toBe(false);
  expect(await waitForDaemon(refusing, { isAborted: () => true })).toBeNull();
  expect(refusing.connections.length).toBeGreaterThan(2);
  refusing.stop();
  // Whoever waits is alive, so its own service's end shows at the socket alone.
  expect(await waitForDaemonExit(refusing, process.pid, { timeoutMs: 0 })).toBe(true);
});
