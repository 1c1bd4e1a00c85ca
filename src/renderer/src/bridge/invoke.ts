import type { BridgeCall, BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import { BRIDGE_GLOBAL, type BridgeObject } from '#bridge/transport.ts';
import { BridgeError } from './bridge-error.ts';
import { reportConnection, reportUnavailable } from './connection.ts';

/** The input of a call; left out where the call needs none. */
type InputOf<Name extends BridgeCall> =
  Record<never, never> extends BridgeInput<Name> ? [input?: BridgeInput<Name>] : [input: BridgeInput<Name>];

/** Asks the main process for something. Fails with a `BridgeError`. To show what is read, use `useCall`. */
export async function invoke<Name extends BridgeCall>(
  name: Name,
  ...[input]: InputOf<Name>
): Promise<BridgeResult<Name>> {
  const result = await getPreloadApi().invoke(name, input ?? ({} as BridgeInput<Name>));
  if (!result.ok) {
    const error = new BridgeError(name, result.error);
    const phase = error.code === 'maintenance' ? 'starting' : 'offline';
    if (error.offline) reportUnavailable(phase, result.error.message);
    throw error;
  }
  if (name === 'app.status') {
    const { daemonConnected, daemonState, errorMessage } = result.data as BridgeResult<'app.status'>;
    reportConnection(daemonConnected, daemonState, errorMessage);
  }
  return result.data;
}

/** The one object through which the window reaches anything outside itself. */
export function getPreloadApi(): BridgeObject {
  const bridge = (globalThis as { [BRIDGE_GLOBAL]?: Partial<BridgeObject> })[BRIDGE_GLOBAL];
  if (typeof bridge?.invoke === 'function' && typeof bridge.on === 'function') return bridge as BridgeObject;
  throw new BridgeError('bridge', {
    code: 'storage_unavailable',
    message: "The desktop bridge is not available outside the application's window.",
  });
}
