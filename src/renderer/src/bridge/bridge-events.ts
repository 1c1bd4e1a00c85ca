import type { BridgeEvent, BridgeEventMessage, BridgePayload } from '#bridge/bridge-types.ts';
import { getPreloadApi } from './invoke.ts';
import { Listeners } from './listeners.ts';

const listeners: { readonly [Name in BridgeEvent]: Listeners<[payload: BridgePayload<Name>]> } = {
  'daemon.event': new Listeners(),
  'daemon.connection': new Listeners(),
  'app.openLink': new Listeners(),
};

/** Lasts as long as the window: one subscription serves every listener. */
let unsubscribeBridge: (() => void) | undefined;

/** Hears one kind of bridge event. Answers how to stop. */
export function on<Name extends BridgeEvent>(
  name: Name,
  listener: (payload: BridgePayload<Name>) => void,
): () => void {
  subscribeToBridge();
  return listeners[name].add(listener);
}

function subscribeToBridge(): void {
  if (unsubscribeBridge) return;
  try {
    unsubscribeBridge = getPreloadApi().on(dispatch);
  } catch {
    // There is no bridge. Every call says so; the next listener tries again.
  }
}

function dispatch({ name, payload }: BridgeEventMessage): void {
  (listeners[name] as Listeners<[unknown]>).call(payload);
}
