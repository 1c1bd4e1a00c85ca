import { connectionSnippets } from '#shared/agents/connection-snippets.ts';
import { DEFAULT_MCP_PORT } from '#shared/brand.ts';
import type { McpSnippet } from '#shared/daemon-registry/outputs/agent-tokens.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';
import { proveEndpoint } from './prove-endpoint.ts';

const FORMATS: Partial<Record<McpSnippet['client'], 'toml' | 'cli'>> = {
  codex: 'toml',
  'claude-code': 'cli',
};

export function agentConnectionHandlers(daemon: Daemon) {
  return {
    'mcp.testConnection': async () => {
      const { mcpAddress } = await daemon.call('daemon.ping');
      if (!mcpAddress) return { state: 'off', endpoint: null };
      return proveEndpoint(mcpAddress, daemon.getConnectionInfo().dataDir);
    },
    'mcp.snippets': async () => {
      const port = daemon.getConnectionInfo().mcpPort || DEFAULT_MCP_PORT;
      const usual = `http://127.0.0.1:${port}/mcp`;
      const [config, ping] = await Promise.allSettled([
        daemon.call('mcp.printConfig', {}),
        daemon.call('daemon.ping'),
      ]);
      const isAnswered = config.status === 'fulfilled' && ping.status === 'fulfilled';
      // What to paste can be said without the service, too.
      if (!isAnswered || config.value.snippets.length === 0) {
        return { endpoint: usual, clients: connectionSnippets(usual).map(toClient) };
      }
      return { endpoint: ping.value.mcpAddress ?? usual, clients: config.value.snippets.map(toClient) };
    },
  } satisfies Partial<AppHandlers>;
}

function toClient({
  client,
  name,
  code,
  note,
  fileHint,
}: ReturnType<typeof connectionSnippets>[number] & Partial<McpSnippet>) {
  const format = FORMATS[client] ?? ('json' as const);
  return { id: client, label: name, format, snippet: code, note, ...given({ fileHint }) };
}
