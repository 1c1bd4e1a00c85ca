import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { startWorker } from '#engine/install/start-worker.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceLog } from '../log/service-log.ts';

/** By then whoever started the service has been answered. */
const BEGINS_AFTER_MS = 1000;

/**
 * Looks through the whole warehouse for damage, which takes ten seconds for each gigabyte, and tells what is wrong if
 * anything is. It runs in a process of its own: a check in a thread can't be cut short, and would hold up the end of
 * the service.
 */
export function checkWarehouse(
  gscDb: string,
  log: ServiceLog,
  tellDamage: (problems: string[]) => void,
): AsyncDisposable {
  let check: ChildProcess | null = null;
  const timer = setTimeout(() => {
    const started = startCheck(gscDb);
    check = started;
    let told = false;
    started.on('message', (problems: string[]) => {
      told = true;
      if (problems.length > 0) tellDamage(problems);
    });
    const ended = () => {
      if (check === started && !told) log.warn('The Search Console history could not be checked for damage.');
      check = null;
    };
    started.on('exit', ended);
    started.on('error', ended);
  }, BEGINS_AFTER_MS).unref();
  return {
    async [Symbol.asyncDispose]() {
      clearTimeout(timer);
      const running = check;
      check = null;
      running?.ref();
      // While it has the warehouse open, closing that would leave its write-ahead log behind.
      if (running?.kill('SIGKILL')) await once(running, 'exit');
    },
  };
}

/** Why the service ends: what it went on showing would be wrong, and what it went on writing could be lost. */
export function damagedWarehouse(): AppError {
  return new AppError(
    'storage_unavailable',
    'gsc.db is damaged, so its figures can be wrong. The service ends.',
    {},
    `\`${CLI_NAME} doctor\` tells how to recover it.`,
  );
}

/** A process that never keeps the service alive. */
function startCheck(gscDb: string): ChildProcess {
  const check = startWorker(import.meta.url, 'warehouse-check-worker', [gscDb]);
  check.unref();
  check.channel?.unref();
  return check;
}
