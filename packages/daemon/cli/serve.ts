import { existsSync } from 'node:fs';
import { type DaemonTarget, pingDaemon } from '#engine/daemon/await-daemon.ts';
import { logPathFor } from '#engine/daemon/log-paths.ts';
import { buildOf } from '#engine/install/build-of.ts';
import { installedBuild } from '#engine/install/install-manifest.ts';
import { withOwnCommand } from '#engine/install/own-command.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { collectGarbage } from '../collect-garbage.ts';
import { alsoOnConsole } from '../log/console-log.ts';
import { LogFile } from '../log/log-file.ts';
import { type RunningService, type ServiceOptions, startService } from '../service.ts';
import { LAUNCHERS, type LaunchedBy } from '../service-context.ts';
import { command, UsageError, wholeNumber } from './command.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

/** How long to wait for a service that is just ending. Its jobs and last answers take up to 15 seconds. */
const HANDOVER_MS = 20_000;
const LOCK_ATTEMPTS_MS = 200;
const IMPATIENT_AFTER_MS = 1000;
/** By then the window has asked for its first screens. */
const STARTED_AFTER_MS = 15_000;

export default command({
  options: {
    ...workspaceOptions,
    'mcp-port': { type: 'string', value: 'port', help: 'The port of the endpoint for coding agents' },
    'launched-by': { type: 'string', value: 'what', help: `What starts it: ${LAUNCHERS.join(', ')}` },
  },
  async run(values) {
    const launchedBy = launcher(values['launched-by']);
    const mcpPort = wholeNumber('mcp-port', values['mcp-port'], [1, 65_535]);
    const target = targetOf(values);
    const file = new LogFile(logPathFor(target.dataDir));
    const log = launchedBy ? file : alsoOnConsole(file);
    process.on('uncaughtExceptionMonitor', (error) => file.error('A fault ends the service.', error));
    const stopped = stopSignal();
    // At once: an update may replace the script while the service runs.
    const build = buildOf(installedBuild()?.cliEntry ?? process.argv[1]);
    // The folder that it was started in may be deleted while it runs, and no thread starts in one that is gone.
    process.chdir('/');

    let service: RunningService | null;
    try {
      service = await startUnlessHeld({ ...target, log, launchedBy, mcpPort, build }, target);
    } catch (error) {
      file.error('The service could not start.', error);
      throw error;
    }
    if (!service) return console.log(`Another ${PRODUCT_NAME} service already holds this workspace.`);
    const { pid, version } = service.context.runtime;
    log.info(`${PRODUCT_NAME} ${version} serves ${target.dataDir} (process ${pid}).`);
    if (!launchedBy) console.log('Press Ctrl+C to stop it.');
    void stopped.then(service.stop);
    // A service that then sleeps for hours would otherwise keep what starting took.
    setTimeout(() => collectGarbage(), STARTED_AFTER_MS).unref();
    const fault = await service.ended;
    if (fault) {
      file.error('The service had to end.', fault);
      console.error(withOwnCommand(`${fault.message} ${fault.next}`));
    } else log.info('The service has stopped.');
    // After a failure a login service starts another one, which would begin with an empty folder where this one was.
    const isLeftAlone = launchedBy !== undefined && launchedBy !== 'app' && !existsSync(target.dataDir);
    // Everything is closed and saved. Whatever still runs has nobody left to serve.
    process.exit(fault && !isLeftAlone ? 1 : 0);
  },
});

/** Settles when the process is asked to end. One that comes early waits for the start: a half-done one helps nobody. */
function stopSignal(): Promise<unknown> {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  let askedAt = Number.POSITIVE_INFINITY;
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) {
    process.on(signal, () => {
      // One press of Ctrl+C may arrive twice, from the terminal and from npm. Whoever presses again means it.
      if (performance.now() - askedAt > IMPATIENT_AFTER_MS) process.exit(1);
      askedAt = Math.min(askedAt, performance.now());
      resolve(signal);
    });
  }
  return promise;
}

/** Null when another service holds the workspace. */
async function startUnlessHeld(
  options: ServiceOptions,
  target: DaemonTarget,
): Promise<RunningService | null> {
  const deadline = performance.now() + HANDOVER_MS;
  do {
    try {
      return await startService({ ...options, lockTimeoutMs: LOCK_ATTEMPTS_MS });
    } catch (error) {
      if (!(error instanceof AppError) || error.details.lockDb === undefined) throw error;
    }
    // Asked each time: the holder may have started at the same moment, and need a while to answer.
  } while (!(await pingDaemon(target).catch(() => null)) && performance.now() < deadline);
  return null;
}

function launcher(name: string | undefined): LaunchedBy | undefined {
  const known = LAUNCHERS.find((launcher) => launcher === name);
  if (name === undefined || known) return known;
  throw new UsageError(`--launched-by takes one of ${LAUNCHERS.join(', ')}.`);
}
