import { daemonInputSchemas } from './daemon-input-schemas.ts';
import type { DaemonMethod } from './daemon-method.ts';
import { DAEMON_METHOD_FLAGS, type MethodFlags } from './daemon-methods.ts';
import { daemonOutputSchemas } from './daemon-output-schemas.ts';
import { DAEMON_METHOD_NAMES } from './method-names.ts';

export interface MethodDefinition<Method extends DaemonMethod> extends MethodFlags {
  readonly method: Method;
  readonly input: (typeof daemonInputSchemas)[Method];
  readonly output: (typeof daemonOutputSchemas)[Method];
}

export type DaemonRegistry = { readonly [Method in DaemonMethod]: MethodDefinition<Method> };

/**
 * Everything about every method. It needs all answers' schemas, which take long to load: where the service has to
 * start fast, use the inputs and flags by themselves.
 */
export function buildRegistry(): DaemonRegistry {
  const entries = DAEMON_METHOD_NAMES.map((method) => [method, define(method)]);
  return Object.freeze(Object.fromEntries(entries));
}

function define<Method extends DaemonMethod>(method: Method): MethodDefinition<Method> {
  return Object.freeze({
    method,
    input: daemonInputSchemas[method],
    output: daemonOutputSchemas[method],
    ...DAEMON_METHOD_FLAGS[method],
  });
}
