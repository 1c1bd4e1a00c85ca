import { createAgentToken, listAgentTokens, revokeAgentToken } from '../agents/agent-tokens.ts';
import { connectionConfig } from '../agents/connection-config.ts';
import type { Handlers } from '../server/handler.ts';
import { addresses } from '../settings/addresses.ts';

export const mcpHandlers = {
  'mcp.tokens.list': (_input, service) => {
    const { mcpAddress, mcpPort } = addresses(service);
    return { profiles: listAgentTokens(service), mcpAddress, mcpPort };
  },
  'mcp.printConfig': (input, service) => ({
    snippets: connectionConfig(service.mcp.lastingAddress, input),
  }),
  'mcp.tokens.create': ({ name, grants }, service) => createAgentToken(service, name, grants),
  'mcp.tokens.revoke': async ({ profileId }, service) => {
    await revokeAgentToken(service, profileId);
    return { revoked: true };
  },
} satisfies Partial<Handlers>;
