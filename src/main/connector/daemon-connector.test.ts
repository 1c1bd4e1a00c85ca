import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isProcessAlive } from '#engine/daemon/await-daemon.ts';
import type { ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import { systemdCommand } from '#engine/daemon/login-service/service-program.ts';
import { UnsupportedServiceManager } from '#engine/daemon/login-service/unsupported-service-manager.ts';
import { layoutFor, standardDataDir } from '#engine/storage/data-dir.ts';
import { noteSwitch } from '#engine/storage/generations/interrupted-switch.ts';
import { acquireServiceLock } from '#engine/storage/service-lock.ts';
import { freePort } from '#test/support/free-port.ts';
import { pretendEnv, pretendPlatform } from '#test/support/pretend.ts';
import { type AnswerRequest, send, standInService, succeed } from '#test/support/stand-in-service.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import type { DaemonConnectorOptions } from './connector-settings.ts';
import { DaemonConnector } from './daemon-connector.ts';

const cliEntryPath = join(import.meta.dirname, '../../../test/support/stand-in-cli.ts');
/**
 * The change that is told when an attempt begins. It is compared word for word, so it has to
 * follow the text of the same constant in the connector.
 */
const CONNECTING = [false, 'Connecting to the daemon, and starting it if it is not running.'];
/**
 * Gives the request back with a pid added, so that one handler serves both daemon.ping, which
 * needs the pid, and calls whose method and params are checked.
 */
const echo: AnswerRequest = (request, connection) => succeed(connection, request, { pid: 7, ...request });

/** Real processes that end with the test. */
function startProcess(...[command, args, options]: Parameters<typeof spawn>): ChildProcess {
  const child = spawn(command, args, options);
  // Until its end it writes into the data folder, which goes then.
  onTestFinished(async () => {
    // kill() gives false for a process that has already ended. Its exit event would not come
    // again, and waiting for it would hang the cleanup.
    if (child.kill()) await once(child, 'exit');
  });
  return child;
}

function connect(options: DaemonConnectorOptions) {
  // A spy around a real spawn: starts can be counted and their arguments read, while the processes
  // still run.
  const spawnImpl = vi.fn(startProcess);
  // The caller's options come last and win, even one that is given as undefined. The null keeps
  // the machine's own login service out of the tests.
  const connector = new DaemonConnector({
    ...{ cliEntryPath, spawnImpl, serviceManager: null, startTimeoutMs: 120_000 },
    ...options,
  });
  onTestFinished(() => connector.dispose());
  const heard: unknown[][] = [];
  // Each change is kept as its list of arguments, so [true] has no message and [false, text] has
  // one.
  connector.onConnectionChange((...change) => heard.push(change));
  return { connector, spawnImpl, heard };
}

test('a running service is used, and its events and its end are passed on', async () => {
  const event = { type: 'open', ts: 'now' } as const;
  const { dataDir, connections, stop } = await standInService(echo);
  const { connector, spawnImpl, heard } = connect({ dataDir });
  const events = vi.fn();
  connector.onEvent(events);
  expect(connector.state).toBe('offline');
  // Both calls share one attempt: the second finds the pending #connecting promise, so a single
  // connection is opened.
  const calls = [connector.call('sites.list'), connector.call('sites.get', { siteUid: 's' })];
  // The attempt begins before call() first waits, so the state has already changed when the
  // promises are returned.
  expect(connector.state).toBe('starting');
  expect(await Promise.all(calls)).toMatchObject([{ method: 'sites.list' }, { params: { siteUid: 's' } }]);
  expect(connector.getConnectionInfo()).toMatchObject({ state: 'online', daemonPid: 7, managedByApp: false });
  send(connections[0]!, { type: 'event', event });
  await expect.poll(() => events).toHaveBeenCalledWith(event);
  stop();
  // The whole list is compared, so a second attempt or a repeated message would fail here.
  await expect.poll(() => heard).toEqual([CONNECTING, [true], [false, 'Disconnected from local daemon.']]);
  expect(connections).toHaveLength(1);
  expect(spawnImpl).not.toHaveBeenCalled();
});

test('a service is started where none answers, and outlives the application', async () => {
  const dataDir = temporaryFolder();
  // Set so that the check on the spawned environment has something to find: the variables given to
  // the connector must reach the service.
  const env = { ...process.env, NODE_OPTIONS: '--no-deprecation' };
  const { connector, spawnImpl, heard } = connect({ dataDir, env, mcpPort: 43288 });
  expect(await connector.ensureConnected()).toBe(true);
  const { daemonPid, managedByApp } = connector.getConnectionInfo();
  expect(managedByApp).toBe(true);
  expect(heard).toEqual([CONNECTING, [true]]);
  const [runtime, args, { env: given }] = spawnImpl.mock.calls[0] as [string, string[], { env: object }];
  expect(runtime).toBe(process.execPath);
  expect(args.slice(4)).toEqual(['--launched-by', 'app', '--mcp-port', '43288']);
  expect(given).toHaveProperty('NODE_OPTIONS');
  // Closes the connection only. The process itself is ended by the cleanup in startProcess.
  connector.dispose();
  expect(isProcessAlive(daemonPid)).toBe(true);
});

test('a service from before an update runs on until somebody has it restarted', async () => {
  const dataDir = temporaryFolder();
  const program = join(temporaryFolder(), 'cli.mjs');
  const cli = pathToFileURL(join(import.meta.dirname, '../../../packages/daemon/cli/cli.ts'));
  // A small file that imports the real entry can be changed later to make another build, without
  // touching the checkout.
  writeFileSync(program, `await import('${cli}');\n`);
  const options = { dataDir, cliEntryPath: program, mcpPort: await freePort() };
  const before = connect(options).connector;
  expect(await before.ensureConnected()).toBe(true);
  expect(before.getConnectionInfo()).toMatchObject({ isOutdated: false });
  const { daemonPid } = before.getConnectionInfo();

  // The changed file now counts as another build, while the running service still reports the one
  // it was started from.
  appendFileSync(program, '// The next build\n');
  // Plays the application after the update. It finds the old service answering and uses it, so the
  // pid stays the same.
  const { connector } = connect(options);
  await connector.ensureConnected();
  expect(connector.getConnectionInfo()).toMatchObject({ isOutdated: true, daemonPid });
  // Asks for the pid, shuts that process down and waits for its end, then connects again, which
  // starts the changed program.
  await connector.restartService();
  expect(connector.getConnectionInfo()).toMatchObject({ isOutdated: false, connected: true });
  expect(connector.getConnectionInfo().daemonPid).not.toBe(daemonPid);
  expect(isProcessAlive(daemonPid)).toBe(false);

  // The application from before the update is still open.
  expect(connector.getConnectionInfo()).toMatchObject({ isNewer: false });
  // This connector noted its own build at its first ping. The service it meets now matches the
  // file on disk but not that note, which makes it newer and not outdated.
  await before.ensureConnected();
  expect(before.getConnectionInfo()).toMatchObject({ isOutdated: false, isNewer: true });
});

test('a service that refuses us is never replaced', async () => {
  const { dataDir } = await standInService(undefined, { accept: (connection) => connection.destroy() });
  const { connector, spawnImpl, heard } = connect({ dataDir });
  const message =
    'The Drumel daemon is running but refused this connection. Nothing was started in its place, because the running daemon holds the workspace.';
  const next = '`drumel doctor` and `drumel logs` show why.';
  expect(await connector.ensureConnected()).toBe(false);
  // Listeners get the message and the next step joined by a space, while a rejected call carries
  // them as separate fields.
  expect(heard.at(-1)).toEqual([false, `${message} ${next}`]);
  expect(connector).toMatchObject({ refused: true, state: 'offline' });
  await expect(connector.call('sites.list')).rejects.toMatchObject({
    message,
    next,
    details: { reason: 'daemon_refused' },
  });
  expect(spawnImpl).not.toHaveBeenCalled();
});

test('where Windows keeps us from a service, the owner reads how to end it, and none takes its place', async () => {
  pretendPlatform('win32');
  // The socket is handed back already destroyed with EPERM, so each attempt to connect fails as if
  // access were denied.
  const refused = vi.spyOn(net, 'connect').mockImplementation(() => {
    return new net.Socket().destroy(Object.assign(new Error('Access denied'), { code: 'EPERM' }));
  });
  // Code that imports connect by name sees the spy only after this copies it to the named exports.
  // It runs again after the restore, or later tests would keep the mock.
  syncBuiltinESMExports();
  onTestFinished(() => {
    refused.mockRestore();
    syncBuiltinESMExports();
  });
  const dataDir = temporaryFolder();
  writeFileSync(join(dataDir, 'daemon-auth.key'), 'a'.repeat(64));
  const { connector, spawnImpl, heard } = connect({ dataDir });
  expect(await connector.ensureConnected()).toBe(false);
  expect(heard.at(-1)![1]).toMatch(
    /because the running daemon holds .* Run `drumel stop` in one, then start/,
  );
  expect(spawnImpl).not.toHaveBeenCalled();
});

test('a service that hangs is parted with, and taken up again once it answers', async () => {
  let hangs = false;
  // While hangs is set, requests are taken but not answered. The connection stays open, which
  // tells a silent service from one that has ended.
  const { dataDir } = await standInService((request, connection) => {
    if (!hangs) echo(request, connection);
  });
  // A pulse of 100 ms instead of the default 5000 lets the silence be noticed within the test.
  const { connector, spawnImpl, heard } = connect({ dataDir, pulseMs: 100 });
  await connector.call('sites.list');
  hangs = true;
  // Nothing answers this call. It ends because the watch closes the client after an unanswered
  // pulse.
  const waiting = connector.call('sites.list');
  await expect(waiting).rejects.toMatchObject({ details: { reason: 'daemon_unavailable' } });
  expect(connector.state).toBe('offline');
  expect(heard.at(-1)).toEqual([false, 'The Drumel daemon is running but did not answer.']);
  // The new attempt gets no answer to its ping, and call() stops there instead of sending the
  // request and waiting once more.
  await expect(connector.call('sites.list')).rejects.toMatchObject({
    details: { reason: 'daemon_not_answering' },
  });
  expect(connector.state).toBe('offline');
  hangs = false;
  expect(await connector.ensureConnected()).toBe(true);
  expect(connector.state).toBe('online');
  expect(spawnImpl).not.toHaveBeenCalled();
});

test('a call that takes too long is told of in plain words', async () => {
  // Pings are answered, so connecting works and only the call itself runs into its limit of 50 ms.
  const { dataDir } = await standInService((request, connection) => {
    if (request.method === 'daemon.ping') echo(request, connection);
  });
  const { connector } = connect({ dataDir });
  await expect(connector.call('sites.list', undefined, 50)).rejects.toMatchObject({
    code: 'timeout',
    message: expect.not.stringContaining('RPC'),
  });
  // A slow call costs only its caller; the connection is kept.
  expect(connector.state).toBe('online');
});

test('a service that fails at once says why', async () => {
  const { connector } = connect({
    dataDir: temporaryFolder(),
    env: { ...process.env, STAND_IN_EXIT_CODE: '3' },
  });
  // An exit code other than 0 ends the waiting at once, long before the start timeout of 120
  // seconds.
  expect(await connector.ensureConnected()).toBe(false);
  // No ping gave a pid, and the one of the spawned process is forgotten when it ends, so daemonPid
  // is null.
  expect(connector.getConnectionInfo()).toMatchObject({
    state: 'offline',
    daemonPid: null,
    lastError: expect.stringMatching(
      /^The background service exited during startup \(code 3\)\. \["[a-z]+",.*\]\n~\/workspace cannot be opened\. See `drumel logs` for details\.$/s,
    ),
  });
  await expect(connector.call('sites.list')).rejects.toMatchObject({
    message: expect.stringContaining('cannot be opened'),
    details: { reason: 'daemon_unavailable' },
  });
});

test('a service that makes way for another one leaves us waiting for that', async () => {
  const dataDir = temporaryFolder();
  // Exit code 0 means that another service holds the workspace, so the connector goes on pinging
  // instead of failing.
  const { connector, spawnImpl } = connect({ dataDir, env: { ...process.env, STAND_IN_EXIT_CODE: '0' } });
  const connected = connector.ensureConnected();
  // The other service is opened only after the spawned process has gone, so the connection has to
  // come from the later pings.
  await expect.poll(() => spawnImpl.mock.results[0]?.value.exitCode).toBe(0);
  await standInService(echo, { dataDir });
  expect(await connected).toBe(true);
});

test('a service that is busy with its databases is still starting, however long that takes', async () => {
  const dataDir = temporaryFolder();
  // Holding the lock plays a service that has the workspace but does not answer yet. The spawned
  // one makes way with code 0.
  const lock = await acquireServiceLock(layoutFor(dataDir).lockDb, 'inst_busy');
  const env = { ...process.env, STAND_IN_EXIT_CODE: '0' };
  // After 300 ms without an answer the lock decides: held means still starting, free means a
  // failed start.
  const { connector, heard } = connect({ dataDir, env, startTimeoutMs: 300 });
  expect(await connector.ensureConnected()).toBe(false);
  expect(heard.at(-1)).toEqual([false, expect.stringContaining('checks its databases')]);
  expect(connector.state).toBe('starting');
  // This makes another attempt. It is announced with the message about the databases, because that
  // is chosen before the attempt resets #isSlowToStart.
  await expect(connector.call('sites.list')).rejects.toMatchObject({ code: 'maintenance' });
  // The next try doesn't forget it meanwhile.
  expect(heard.slice(1)).not.toContainEqual(CONNECTING);

  // With the lock free, the same timeout is an ordinary failure and the state falls back to
  // offline.
  lock!.release();
  expect(await connector.ensureConnected()).toBe(false);
  expect(connector.state).toBe('offline');
});

test('nothing is started while a backup is switched in, after the end, or without a program', async () => {
  const dataDir = temporaryFolder();
  const { connector, spawnImpl, heard } = connect({ dataDir });
  connector.setRestoring(true);
  // A repeated value tells nobody, or the list below would have one entry more.
  connector.setRestoring(true);
  expect(connector.state).toBe('restoring');
  expect(await connector.ensureConnected()).toBe(false);
  connector.setRestoring(false);
  const restoring = [false, 'A restored backup is being switched in.'];
  // In order: restoring begins, an attempt begins, it is turned down for the same reason, and
  // restoring ends, which has no message.
  expect(heard).toEqual([restoring, CONNECTING, restoring, [false]]);
  connector.dispose();
  // A disposed connector still pings, but #assertMayStart stops it before anything is spawned.
  expect(await connector.ensureConnected()).toBe(false);
  expect(spawnImpl).not.toHaveBeenCalled();

  // Null says that there is no program. Undefined would have the settings look for the one in the
  // checkout.
  const bare = connect({ dataDir, cliEntryPath: null }).connector;
  expect(await bare.ensureConnected()).toBe(false);
  expect(bare.getConnectionInfo().lastError).toContain('CLI entry');
});

test('a data folder that was moved away is told of, and no other is begun in its place', async () => {
  const dataDir = join(temporaryFolder(), 'data');
  mkdirSync(dataDir, { mode: 0o700 });
  const { stop } = await standInService(echo, { dataDir });
  const { connector, spawnImpl, heard } = connect({ dataDir });
  // The connector has to have met a service once. Without a known pid, a missing folder counts as
  // new and not as moved.
  await connector.ensureConnected();
  stop();
  renameSync(dataDir, `${dataDir}-moved`);
  await expect.poll(() => connector.state).toBe('offline');
  expect(await connector.ensureConnected()).toBe(false);
  expect(heard.at(-1)).toEqual([false, expect.stringContaining(`no longer at ${dataDir}. Put it back`)]);
  expect(spawnImpl).not.toHaveBeenCalled();
  expect(existsSync(dataDir)).toBe(false);

  // Only a start finishes a switch to a restored backup that was cut short.
  noteSwitch(dataDir, { restoredDir: `${dataDir}-moved`, previousDir: null });
  // The folder is still missing, but the note of the unfinished switch lifts the ban on starting.
  expect(await connector.ensureConnected()).toBe(true);
  expect(spawnImpl).toHaveBeenCalledOnce();
});

/** The user's own data directory, in a folder of the test's, with a login service that starts real processes. */
function ownWorkspace(kind: 'systemd' | 'launchd') {
  // A login service is offered only for the user's default data directory, so the environment is
  // changed to put that default into a temporary folder.
  const folder = temporaryFolder();
  pretendEnv({ XDG_DATA_HOME: folder, XDG_STATE_HOME: join(folder, 'state'), XDG_RUNTIME_DIR: undefined });
  // Macs and Windows have it elsewhere.
  pretendEnv({ HOME: folder, LOCALAPPDATA: folder });
  // Has to come after the environment is changed, or the test would work in the user's real
  // folder.
  const dataDir = standardDataDir();
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  const steps: string[] = [];
  let child: ChildProcess | null = null;
  let startCode = 0;
  const status = {
    backend: kind,
    available: true,
    installed: true,
    enabled: true,
    active: null as boolean | null,
    installable: kind === 'launchd',
    reason: null,
    entries: [],
  };
  // With startCode 0 and active false it reports success although no process runs. The null that
  // active begins with does not prevent a start.
  const start = async () => {
    steps.push('start');
    if (startCode === 0 && status.active !== false) {
      const args = [cliEntryPath, 'serve', '--data-dir', dataDir, '--launched-by', kind];
      // Goes past the spawnImpl spy, which therefore counts only the starts made by the
      // application.
      child = startProcess(process.execPath, args, { stdio: 'ignore' });
    }
    return { code: startCode, stdout: '', stderr: '' };
  };
  const change = { ok: true, steps: [], error: null, wroteUnitFiles: [] };
  // The base class supplies the methods that are not replaced here. Without supported set to true,
  // the settings would drop this manager and use none.
  const manager: ServiceManager = Object.assign(new UnsupportedServiceManager(''), {
    kind,
    launchedBy: kind,
    displayName: 'login definitions',
    supported: true,
    // Hands out the same object each time, so a test steers the next attempt by changing a field
    // of it.
    status: async () => status,
    start,
    enable: async ({ program }: { program: object }) => {
      steps.push(`enable ${JSON.stringify(program)}`);
      status.enabled = true;
      // Turning on also starts, so steps gets an enable entry followed by 'start'.
      await start();
      return change;
    },
    disable: async ({ removeGenerated }: { removeGenerated: boolean }) => {
      steps.push(removeGenerated ? 'disable and remove' : 'disable');
      status.enabled = false;
      // For launchd the process goes on running here, so the handover back has to end it by other
      // means.
      if (kind === 'systemd') child?.kill();
      return change;
    },
  });
  return {
    ...connect({ serviceManager: manager, dataDir }),
    steps,
    status,
    // A function, because start reads startCode when it runs; a returned number would be a mere
    // copy.
    failToStart: () => {
      startCode = 1;
    },
  };
}

test.each([
  ['fails', ({ failToStart }: ReturnType<typeof ownWorkspace>) => failToStart()],
  // So it does when the program was moved.
  [
    'leaves it alone',
    ({ status }: ReturnType<typeof ownWorkspace>) => Object.assign(status, { active: false }),
  ],
])(
  'the login service starts the service, and where that %s the application does at once',
  async (_, change) => {
    const own = ownWorkspace('systemd');
    const { connector, steps, spawnImpl } = own;
    expect(await connector.ensureConnected()).toBe(true);
    expect(connector.getConnectionInfo().managedByApp).toBe(false);
    await connector.call('daemon.shutdown');
    // Comes after a first start that worked and before the next attempt, so only that one has to
    // fall back.
    change(own);
    await expect.poll(() => connector.state).toBe('offline');
    expect(await connector.ensureConnected()).toBe(true);
    // The second 'start' shows that the login service was asked again before the application
    // started its own.
    expect(steps).toEqual(['start', 'start']);
    expect(spawnImpl).toHaveBeenCalledOnce();
  },
);

test.each([
  ['systemd', 'disable'],
  ['launchd', 'disable and remove'],
] as const)(
  'the service is handed over to %s and back, and nobody starts another meanwhile',
  async (kind, disable) => {
    const { connector, steps, status, spawnImpl } = ownWorkspace(kind);
    const launchedBy = async () => (await connector.call('daemon.status')).runtime?.launchedBy;
    /** A window goes on asking all the time. */
    const whileAsking = async <Result>(change: Promise<Result>): Promise<Result> => {
      // Asks every 20 ms and ignores failures, since a call may be cut off while the service
      // changes hands. Without the wait for #handover, these calls could start a service of their
      // own.
      const asking = setInterval(() => connector.call('daemon.ping').catch(() => {}), 20);
      return change.finally(() => clearInterval(asking));
    };
    // A login service that is turned off is passed over, so the application starts the first
    // service itself.
    status.enabled = false;
    expect(await launchedBy()).toBe('app');

    expect(await whileAsking(connector.enableBackgroundService())).toMatchObject({ ok: true });
    expect(await launchedBy()).toBe(kind);
    // Still the one start from before the handover: none of the repeated calls added another.
    expect(spawnImpl).toHaveBeenCalledOnce();
    // Compared as JSON text, so command has to stand before argv, as in the program that enable
    // receives.
    const program = {
      command: systemdCommand([process.execPath, cliEntryPath]),
      argv: [process.execPath, cliEntryPath],
    };

    expect(await whileAsking(connector.disableBackgroundService())).toMatchObject({ ok: true });
    expect(await launchedBy()).toBe('app');
    // One start before the handover and one after the way back.
    expect(spawnImpl).toHaveBeenCalledTimes(2);
    expect(steps).toEqual([`enable ${JSON.stringify(program)}`, 'start', disable]);
  },
);

test('no login service applies to another data directory or socket', async () => {
  // Undefined replaces the null from connect(), so the platform's own login service is looked up,
  // but a temporary folder is not the default data directory.
  const { connector } = connect({ dataDir: temporaryFolder(), serviceManager: undefined });
  expect(connector).toMatchObject({ serviceApplies: false, systemdApplies: false, systemdManager: null });
  // Returns before any service is asked or started.
  expect(await connector.enableBackgroundService()).toMatchObject({
    ok: false,
    error: 'No login service applies to this workspace.',
  });
});
