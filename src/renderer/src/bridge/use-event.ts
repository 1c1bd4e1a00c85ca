import { useEffect, useEffectEvent } from 'react';
import type { BridgeEvent, BridgePayload } from '#bridge/bridge-types.ts';
import { on } from './bridge-events.ts';

/** Hears a bridge event for as long as the component is there. */
export function useEvent<Name extends BridgeEvent>(
  name: Name,
  listener: (payload: BridgePayload<Name>) => void,
): void {
  const latest = useEffectEvent(listener);
  useEffect(() => on(name, (payload) => latest(payload)), [name]);
}
