import type { z } from 'zod';
import type { daemonInputSchemas } from './daemon-input-schemas.ts';
import type { daemonOutputSchemas } from './daemon-output-schemas.ts';

/** The name of a method, what it takes and what it answers. Types only, so that using them loads no schema. */

export type DaemonMethod = keyof typeof daemonInputSchemas;
export type DaemonInput<Method extends DaemonMethod> = z.infer<(typeof daemonInputSchemas)[Method]>;
export type DaemonOutput<Method extends DaemonMethod> = z.infer<(typeof daemonOutputSchemas)[Method]>;
