import type { BridgeCall, BridgeEventMessage } from '#bridge/bridge-types.ts';
import { BRIDGE_GLOBAL } from '#bridge/transport.ts';
import { AppError } from '#shared/errors/app-error.ts';

interface StandInBridge {
  /** Every call, as name and input. */
  readonly asked: [name: BridgeCall, input: unknown][];
  send(message: BridgeEventMessage): void;
}

export const serviceAway = new AppError('storage_unavailable', 'The local Drumel daemon is not running.', {
  reason: 'daemon_unavailable',
});

/** The window's bridge object, with a main process behind it that answers as told. What is thrown travels too. */
export function standInBridge(answer: (name: BridgeCall, input: unknown) => unknown): StandInBridge {
  const asked: StandInBridge['asked'] = [];
  const listeners = new Set<(message: BridgeEventMessage) => void>();
  const bridge = {
    async invoke(name: BridgeCall, input: unknown) {
      asked.push([name, input]);
      try {
        return { ok: true, data: await answer(name, input) };
      } catch (error) {
        return (error as AppError).toEnvelope();
      }
    },
    on(listener: (message: BridgeEventMessage) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  Object.assign(globalThis, { [BRIDGE_GLOBAL]: bridge });
  return { asked, send: (message) => listeners.forEach((listener) => void listener(message)) };
}
