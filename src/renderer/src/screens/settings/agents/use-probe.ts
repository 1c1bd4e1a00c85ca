import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { invoke } from '../../../bridge/invoke.ts';
import type { AgentServer } from './use-agent-server.ts';

type Answer = BridgeResult<'mcp.testConnection'>;
export type ProbeState = Answer | { state: 'changed' | 'failed' };

/** Whether the address that agents are given is this workspace's own service. What was found holds for that address. */
export function useProbe({ address, label, refresh }: AgentServer) {
  const place = address ?? label;
  const [last, setLast] = useState<{ place: string; probe: ProbeState | 'testing' } | null>(null);
  const found = last?.place === place ? last.probe : null;
  const isTesting = found === 'testing';
  const probe = isTesting ? null : found;
  const isDoubtful = probe !== null && probe.state !== 'verified';

  async function test() {
    if (!address || isTesting) return;
    setLast({ place, probe: 'testing' });
    const answer = await invoke('mcp.testConnection', {}).catch(() => ({ state: 'failed' }) as const);
    const isOther = answer.state !== 'failed' && answer.endpoint !== address;
    const result = isOther ? ({ state: 'changed' } as const) : answer;
    setLast((now) => (now?.place === place ? { place, probe: result } : now));
    if (isOther) refresh();
  }
  return {
    probe,
    isTesting,
    isDoubtful,
    /** Nothing of an address is copied while it may be another's. */
    canCopy: Boolean(address) && !isTesting && !isDoubtful,
    test,
    forget: () => setLast((now) => (isDoubtful ? now : null)),
  };
}
export type Probe = ReturnType<typeof useProbe>;
