import { daemonInputSchemas } from './daemon-input-schemas.ts';
import type { DaemonMethod } from './daemon-method.ts';

/** In registry order. */
export const DAEMON_METHOD_NAMES = Object.freeze(Object.keys(daemonInputSchemas)) as readonly DaemonMethod[];
