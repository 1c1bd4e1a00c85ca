import { connectionSnippets, jsonSnippet, TOKEN_PLACEHOLDER } from '#shared/agents/connection-snippets.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { McpSnippet } from '#shared/daemon-registry/outputs/agent-tokens.ts';

type Client = McpSnippet['client'];

/** Where each client keeps what it is to be told: in its own words, and as a file. */
const PLACES: Readonly<Record<Client, Pick<McpSnippet, 'where' | 'fileHint'>>> = {
  't3-code': { where: 'Settings, MCP Servers', fileHint: 'MCP Servers in T3 Code settings' },
  // Not .mcp.json in the project: git shares that file, and the token with it.
  'claude-code': { where: 'In a terminal', fileHint: '~/.claude.json' },
  codex: { where: 'The configuration file', fileHint: '~/.codex/config.toml' },
  antigravity: { where: 'MCP servers, View raw config', fileHint: 'mcp_config.json' },
  cursor: { where: 'Settings, MCP', fileHint: '~/.cursor/mcp.json' },
  windsurf: { where: 'Settings, Cascade, MCP servers', fileHint: '~/.codeium/windsurf/mcp_config.json' },
};

/** These find a server on the network by this field alone. */
const BY_SERVER_URL: ReadonlySet<Client> = new Set(['antigravity', 'windsurf']);

const SHOWN_OF_TOKEN = 10;

/** What to paste into each client. A given token stands in it only when it may be seen. */
export function connectionConfig(
  endpoint: string,
  { client: wanted, token: given, reveal = false }: NonNullable<DaemonInput<'mcp.printConfig'>> = {},
): McpSnippet[] {
  const hidden = given && `${given.slice(0, SHOWN_OF_TOKEN)}••••`;
  const token = (reveal ? given : hidden) || TOKEN_PLACEHOLDER;
  return connectionSnippets(endpoint, token)
    .filter(({ client }) => wanted === undefined || client === wanted)
    .map((snippet) => ({
      ...snippet,
      ...PLACES[snippet.client],
      ...(BY_SERVER_URL.has(snippet.client) && { code: jsonSnippet(endpoint, token, 'serverUrl') }),
    }));
}
