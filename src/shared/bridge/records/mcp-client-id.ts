import { z } from 'zod';

/** The coding agents that a connection snippet is written for. */
export const mcpClientIdSchema = z.enum([
  't3-code',
  'claude-code',
  'codex',
  'antigravity',
  'cursor',
  'windsurf',
]);
export type McpClientId = z.infer<typeof mcpClientIdSchema>;
