import type { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';

/** Who asks: the owner, who comes over the socket, or a coding agent with a token of its own. */
export type Caller = typeof OWNER_CALLER | AgentCaller;

export interface AgentCaller {
  role: 'profile';
  profileId: string;
  name: string;
  grants: string[];
  /** The MCP tool that was called. */
  tool?: string;
  /** What the agent's program calls itself. */
  clientName?: string;
}

/** The name that records and receipts keep of a caller. */
export function actorOf(caller: Caller): string {
  return caller.role === 'owner' ? 'owner' : `agent:${caller.profileId}`;
}
