import { daemonInputSchemas } from './daemon-input-schemas.ts';
import type { DaemonMethod } from './daemon-method.ts';

export const DAEMON_METHOD_NAMES = Object.freeze(Object.keys(daemonInputSchemas)) as readonly DaemonMethod[];

/** For names that come from outside: "constructor" is on every object, and no method. */
export function isDaemonMethod(name: string): name is DaemonMethod {
  return Object.hasOwn(daemonInputSchemas, name);
}
