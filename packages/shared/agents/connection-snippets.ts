import { PRODUCT_SLUG } from '../brand.ts';
import type { McpSnippet } from '../daemon-registry/outputs/agent-tokens.ts';

export const TOKEN_PLACEHOLDER = '<YOUR_MCP_BEARER_TOKEN>';

/** The variable that holds the token for clients which read it from there. */
const TOKEN_VARIABLE = `${PRODUCT_SLUG.toUpperCase()}_MCP_TOKEN`;

/** What each client needs to find the service. The token's text is put in by whoever pastes it. */
export function connectionSnippets(
  endpoint: string,
  token = TOKEN_PLACEHOLDER,
): Pick<McpSnippet, 'client' | 'name' | 'code' | 'note'>[] {
  const json = jsonSnippet(endpoint, token);
  return [
    {
      client: 't3-code',
      name: 'T3 Code',
      code: json,
      note: `Add under MCP Servers in T3 Code settings (${endpoint}).`,
    },
    {
      client: 'claude-code',
      name: 'Claude Code',
      code: `claude mcp add --transport http ${PRODUCT_SLUG} ${endpoint} --header "Authorization: Bearer ${token}"`,
      note: 'Registers the Streamable HTTP endpoint scoped to your user profile.',
    },
    {
      client: 'codex',
      name: 'Codex',
      code: [
        `[mcp_servers.${PRODUCT_SLUG}]`,
        `url = "${endpoint}"`,
        `bearer_token_env_var = "${TOKEN_VARIABLE}"`,
      ].join('\n'),
      note: 'Paste into ~/.codex/config.toml and export your bearer token.',
    },
    {
      client: 'antigravity',
      name: 'Antigravity',
      code: json,
      note: `Configure in Antigravity MCP Hub pointing to ${endpoint}.`,
    },
    { client: 'cursor', name: 'Cursor', code: json, note: 'Paste into ~/.cursor/mcp.json.' },
    {
      client: 'windsurf',
      name: 'Windsurf',
      code: json,
      note: 'Paste into ~/.codeium/windsurf/mcp_config.json.',
    },
  ];
}

export function jsonSnippet(endpoint: string, token: string, addressField = 'url'): string {
  const server = {
    type: 'http',
    [addressField]: endpoint,
    headers: { Authorization: `Bearer ${token}` },
  };
  return JSON.stringify({ mcpServers: { [PRODUCT_SLUG]: server } }, null, 2);
}
