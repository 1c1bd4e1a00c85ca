import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { Caller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';

/**
 * Answers one method. The input has been checked against its schema. A handler that writes and takes an
 * idempotency key, and isn't long-running, answers without waiting: its writes share a transaction with the receipt.
 */
export type Handler<Method extends DaemonMethod> = (
  input: DaemonInput<Method>,
  service: ServiceContext,
  caller: Caller,
) => DaemonOutput<Method> | Promise<DaemonOutput<Method>>;

export type Handlers = { readonly [Method in DaemonMethod]: Handler<Method> };
