import { z } from 'zod';
import { agentProfileSummarySchema } from '#shared/daemon-registry/outputs/agent-tokens.ts';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { mcpClientKindSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText, texts } from '../building-blocks.ts';
import { call } from '../define.ts';

/** Who holds a token. Only the start of the token is shown. */
export const mcpTokenSchema = z.object({
  id: z.string(),
  label: z.string(),
  role: z.enum(['owner', 'profile']),
  /** What it allows: "read", "write" or "owner". */
  grants: texts,
  prefix: z.string(),
  createdAt: z.string(),
  lastUsedAt: nullableString,
  /** The first call that read something, which shows that the agent is connected. */
  firstRead: agentProfileSummarySchema.shape.first_read,
  revokedAt: nullableString,
});
export type McpToken = z.infer<typeof mcpTokenSchema>;

/** How coding agents reach the workspace. */
export const agentsCalls = {
  'mcp.testConnection': call(
    "Proves that the address given to agents is this workspace's own service.",
    noInput,
    z.discriminatedUnion('state', [
      z.object({
        state: z.literal('verified'),
        endpoint: z.string(),
        checkedAt: z.string(),
        elapsedMs: z.number().min(0),
      }),
      z.object({ state: z.enum(['off', 'unreachable', 'unverified']), endpoint: nullableString }),
    ]),
  ),
  'mcp.tokens.list': call(
    'Lists the tokens, and the address where agents are served.',
    noInput,
    z.object({ tokens: z.array(mcpTokenSchema), mcpAddress: nullableString }),
  ),
  'mcp.tokens.create': call(
    'Makes a token. This answer is the only one that ever holds it.',
    z.strictObject({
      label: z.string().min(1).max(80),
      /** The window makes no owner's tokens. */
      role: z.literal('profile').default('profile'),
      /** Without it, the token may only read. */
      access: z.enum(['read', 'read_write']).exactOptional(),
    }),
    z.object({ token: mcpTokenSchema, rawToken: z.string() }),
  ),
  'mcp.tokens.revoke': call(
    'Withdraws a token.',
    z.strictObject({ id: nonEmptyText }),
    z.object({ revoked: z.boolean() }),
  ),
  'mcp.snippets': call(
    'Writes, for each coding agent, what to paste so that it finds the workspace.',
    noInput,
    z.object({
      endpoint: z.string(),
      clients: z.array(
        z.object({
          id: mcpClientKindSchema,
          label: z.string(),
          format: z.enum(['json', 'toml', 'cli']),
          snippet: z.string(),
          note: z.string(),
          /** Where it goes. */
          fileHint: z.string().exactOptional(),
        }),
      ),
    }),
  ),
};
