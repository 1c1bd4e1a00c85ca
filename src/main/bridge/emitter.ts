import type { BridgeEvent, BridgeEventMessage, BridgePayload } from '#bridge/bridge-types.ts';
import type { events } from '#bridge/contract.ts';

export type Emit = <Name extends BridgeEvent>(name: Name, payload: BridgePayload<Name>) => void;

/** Tells the window something, as far as the contract has it. Throws, and tells nothing, where it doesn't. */
export function createEmitter(definitions: typeof events, send: (message: BridgeEventMessage) => void): Emit {
  return (name, payload) =>
    send({ name, payload: definitions[name].payload.parse(payload) } as BridgeEventMessage);
}
