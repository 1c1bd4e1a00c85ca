import type { BridgeObject, EVENT_CHANNEL, INVOKE_CHANNEL } from '#bridge/transport.ts';
import type { BridgePort } from '#shell/window/bridge.ts';

/**
 * Makes the one object that the page gets from us. Its text is sent into the window before the page runs, so it can
 * use nothing from outside itself.
 */
export function bridgeScript(port: BridgePort): BridgeObject {
  const invoke: typeof INVOKE_CHANNEL = 'drumel:invoke';
  const events: typeof EVENT_CHANNEL = 'drumel:event';
  return {
    invoke: (name, input) => port.call(invoke, { name, input }) as Promise<never>,
    on: (listener) => port.on(events, listener as (message: unknown) => void),
  };
}
