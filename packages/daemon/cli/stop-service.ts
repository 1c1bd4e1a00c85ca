import { type DaemonTarget, waitForDaemonExit } from '#engine/daemon/await-daemon.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { withServiceIfAny } from './workspace-options.ts';

/** Longer than a service gives its running jobs and the calls under way. */
const STOP_TIMEOUT_MS = 30_000;

/** Ends the running service, and answers whether there was one. */
export async function stopService(target: DaemonTarget): Promise<boolean> {
  const pid = await askToStop(target);
  if (
    pid === null ||
    (await waitForDaemonExit(target, pid, { timeoutMs: STOP_TIMEOUT_MS, intervalMs: 50 }))
  ) {
    return pid !== null;
  }
  throw new AppError(
    'timeout',
    `The service (process ${pid}) was asked to stop and is still running.`,
    {},
    `\`${CLI_NAME} logs\` shows what it is doing.`,
  );
}

/** The service's process, or null when none is running. */
function askToStop(target: DaemonTarget): Promise<number | null> {
  return withServiceIfAny(target, async (client) => {
    const { pid } = await client.ping();
    await client.call('daemon.shutdown');
    return pid;
  });
}
