import { Client, StreamableHTTPClientTransport } from '@modelcontextprotocol/client';
import { onTestFinished } from 'vitest';
import type { World } from '#test/world/world.ts';

/** How agents speak: with a greeting and a session, as most still do, or in the protocol's current version. */
export const PROTOCOLS = ['legacy', { pin: '2026-07-28' }] as const;

/** A coding agent that connects with a new token, and a way to use tools that answers what they tell. */
export async function connectedAgent(
  world: World,
  name: string,
  grants: ('read' | 'write')[] = ['read', 'write'],
  protocol: (typeof PROTOCOLS)[number] = 'legacy',
) {
  const { mcpAddress } = await world.call('daemon.ping');
  const { profile, token } = await world.call('mcp.tokens.create', { name, grants });
  const client = new Client(
    { name: 'test-agent', version: '1.0.0' },
    { versionNegotiation: { mode: protocol } },
  );
  const requestInit = { headers: { Authorization: `Bearer ${token}` } };
  await client.connect(new StreamableHTTPClientTransport(new URL(mcpAddress!), { requestInit }));
  onTestFinished(() => client.close());
  const use = async (tool: string, args: Record<string, unknown> = {}) => {
    const { content, isError = false } = await client.callTool({ name: tool, arguments: args });
    const { text } = content[0] as { text: string };
    return { isError, answer: JSON.parse(text) };
  };
  return { client, profile, token, use };
}
