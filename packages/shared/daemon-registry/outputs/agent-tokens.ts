import { z } from 'zod';
import { mcpClientKindSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

/** Who holds an agent token and what it allows. Never holds the token. */
export const agentProfileSummarySchema = z.object({
  profile_id: z.string(),
  name: z.string(),
  grants: z.array(z.string()),
  revoked_at: nullableString,
  created_at: z.string(),
  last_used_at: nullableString.exactOptional(),
  /** The first call that read something, which shows that the agent is connected. */
  first_read: z.object({ at: z.string(), tool: z.string() }).nullable().exactOptional(),
});
export type AgentProfileSummary = z.infer<typeof agentProfileSummarySchema>;

/** What to paste where, so that a coding agent finds the service. */
export const mcpSnippetSchema = z.object({
  client: mcpClientKindSchema,
  name: z.string(),
  where: z.string(),
  fileHint: z.string(),
  note: z.string(),
  code: z.string(),
});
export type McpSnippet = z.infer<typeof mcpSnippetSchema>;
