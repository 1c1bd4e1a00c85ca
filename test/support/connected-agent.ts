import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { onTestFinished } from 'vitest';
import type { World } from '#test/world/world.ts';

/** A coding agent that connects with a new token, and a way to use tools that answers what they tell. */
export async function connectedAgent(
  world: World,
  name: string,
  grants: ('read' | 'write')[] = ['read', 'write'],
) {
  const { mcpAddress } = await world.call('daemon.ping');
  const { profile, token } = await world.call('mcp.tokens.create', { name, grants });
  const client = new Client({ name: 'test-agent', version: '1.0.0' });
  const requestInit = { headers: { Authorization: `Bearer ${token}` } };
  await client.connect(new StreamableHTTPClientTransport(new URL(mcpAddress!), { requestInit }) as Transport);
  onTestFinished(() => client.close());
  const use = async (tool: string, args: Record<string, unknown> = {}) => {
    const { content, isError = false } = await client.callTool({ name: tool, arguments: args });
    const [{ text }] = content as [{ text: string }];
    return { isError, answer: JSON.parse(text) };
  };
  return { client, profile, token, use };
}
