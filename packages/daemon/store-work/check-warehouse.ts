import { fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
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
): Disposable {
  let disposed = false;
  let end = () => {};
  const timer = setTimeout(() => {
    // The same file runs from the sources and from a bundle.
    const extension = import.meta.url.endsWith('.ts') ? 'ts' : 'js';
    const script = fileURLToPath(new URL(`./warehouse-check-worker.${extension}`, import.meta.url));
    const check = fork(script, [gscDb], { execArgv: [], stdio: ['ignore', 'ignore', 'ignore', 'ipc'] });
    check.unref();
    check.channel?.unref();
    let told = false;
    check.on('message', (problems: string[]) => {
      told = true;
      if (problems.length > 0 && !disposed) tellDamage(problems);
    });
    check.on('error', () => {});
    check.on('exit', () => {
      if (!told && !disposed) log.warn('The Search Console history could not be checked for damage.');
    });
    end = () => void check.kill('SIGKILL');
  }, BEGINS_AFTER_MS).unref();
  return {
    [Symbol.dispose]() {
      disposed = true;
      clearTimeout(timer);
      end();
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
