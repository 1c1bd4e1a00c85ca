import { setTimeout as wait } from 'node:timers/promises';
import { type DaemonTarget, isProcessAlive, waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { type LockHolder, serviceLockHolder } from '#engine/storage/service-lock.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { withServiceIfAny } from './workspace-options.ts';

/** Longer than a service gives its running jobs and the calls under way. */
const STOP_TIMEOUT_MS = 30_000;

/** Another one that waits for the workspace tries twice in this time. */
const TAKEOVER_MS = 500;

/** Ends the running service, and the one that was waiting to take its place. Answers whether there was any. */
export async function stopService(target: DaemonTarget): Promise<boolean> {
  if (!(await stopOne(target))) return false;
  await wait(TAKEOVER_MS);
  if (lockHolder(target)) {
    await waitForDaemon(target);
    await stopOne(target);
  }
  return true;
}

async function stopOne(target: DaemonTarget): Promise<boolean> {
  const pid = await askToStop(target);
  if (pid === null) {
    const holder = lockHolder(target);
    if (holder) throw notStopped(`Process ${holder.pid} holds the workspace and does not answer.`);
    return false;
  }
  if (await processEnds(pid)) return true;
  throw notStopped(`The service (process ${pid}) was asked to stop and is still running.`);
}

/** Its silence would tell nothing: whoever waited for the workspace may already answer on the same socket. */
async function processEnds(pid: number): Promise<boolean> {
  const deadline = performance.now() + STOP_TIMEOUT_MS;
  while (isProcessAlive(pid) && performance.now() < deadline) await wait(50);
  return !isProcessAlive(pid);
}

function lockHolder({ dataDir }: DaemonTarget): LockHolder | null {
  return serviceLockHolder(layoutFor(dataDir).lockDb);
}

/** The service's process, or null when none answers. */
function askToStop(target: DaemonTarget): Promise<number | null> {
  return withServiceIfAny(target, async (client) => {
    const { pid } = await client.ping();
    await client.call('daemon.shutdown');
    return pid;
  });
}

function notStopped(message: string): AppError {
  return new AppError('busy', message, {}, `\`${CLI_NAME} doctor\` and \`${CLI_NAME} logs\` tell more.`);
}
