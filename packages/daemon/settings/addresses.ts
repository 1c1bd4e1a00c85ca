import type { ServiceContext } from '../service-context.ts';

export interface Addresses {
  socketPath: string;
  mcpPort: number;
  /** Null while nothing listens there. */
  mcpAddress: string | null;
}

/** Where the service can be reached. */
export function addresses({ runtime, mcp }: ServiceContext): Addresses {
  return { socketPath: runtime.socketPath, mcpPort: runtime.mcpPort, mcpAddress: mcp.address };
}
