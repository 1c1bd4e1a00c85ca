import { useCall } from '../../../bridge/use-call.ts';
import { useConnection } from '../../../bridge/use-connection.ts';

function useTokens() {
  return useCall('mcp.tokens.list', {}, { invalidateDomains: ['policy', 'activity'] });
}

/** Where agents find the service, as far as that is known now, and who may. */
export function useAgentServer() {
  const query = useTokens();
  const snippets = useCall('mcp.snippets', {}, { invalidateDomains: ['policy'] });
  const isOffline = useConnection().phase !== 'online' || query.stale;
  const unavailable = isOffline || query.error !== undefined;
  /** Null when no address is served; undefined while nobody can say. */
  const address = unavailable ? undefined : query.data?.mcpAddress;
  const label = () => {
    if (isOffline) return 'Service unavailable';
    if (query.error) return 'Status unavailable';
    if (address) return 'MCP listening';
    return address === null ? 'MCP off' : 'Checking MCP…';
  };
  return {
    query,
    snippets,
    tokens: query.data?.tokens ?? [],
    unavailable,
    isReading: query.data === undefined && query.error === undefined,
    address,
    label: label(),
    refresh() {
      query.reload();
      snippets.reload();
    },
  };
}
export type AgentServer = ReturnType<typeof useAgentServer>;
