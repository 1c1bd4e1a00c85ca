import { type ChildProcess, fork, type SerializationType } from 'node:child_process';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * Starts a script of ours as a process of its own, which talks by messages alone. It lies beside the caller, whose own
 * address it takes, and is of the same kind: the sources and a bundle both run.
 */
export function startWorker(
  caller: string,
  name: string,
  args: string[] = [],
  serialization: SerializationType = 'json',
): ChildProcess {
  return fork(fileURLToPath(new URL(name + extname(caller), caller)), args, {
    execArgv: [],
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
    serialization,
  });
}
