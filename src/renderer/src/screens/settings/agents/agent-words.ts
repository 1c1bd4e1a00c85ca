import type { McpToken } from '#bridge/calls/agents-calls.ts';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import type { ActivityEvent } from '#shared/daemon-registry/outputs/activity.ts';
import { parseJson } from '#shared/parse-json.ts';
import { formatInt } from '../../../components/format/figures.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

/** What a token allows, in words. */
export function accessLabel({ role, grants }: Pick<McpToken, 'role' | 'grants'>): string {
  if (role === 'owner') return 'Owner';
  if (grants.includes('write') || grants.includes('admin')) return 'Read and write';
  return grants.includes('read') ? 'Read only' : 'No access';
}

/** The client's own name, or that with the next free number: two tokens never share one, also when one was revoked. */
export function suggestedLabel(client: string, tokens: readonly Pick<McpToken, 'label'>[]): string {
  const taken = new Set(tokens.map(({ label }) => label));
  if (!taken.has(client)) return client;
  let number = 2;
  while (taken.has(`${client} ${number}`)) number += 1;
  return `${client} ${number}`;
}

/** Reads a client's private settings, where the token takes the place of the last word. */
export function claudeConfig(endpoint: string): string {
  const server = {
    type: 'http',
    url: endpoint,
    headers: { Authorization: `Bearer <${PRODUCT_SLUG}-bearer-token>` },
  };
  return JSON.stringify({ mcpServers: { [PRODUCT_SLUG]: server } }, null, 2);
}

export type ReadState = 'revoked' | 'offline' | 'verified' | 'attempted' | 'unused' | 'unknown';

/** How far the agent that holds a token has come. */
export function readState(
  { revokedAt, firstRead, lastUsedAt }: Pick<McpToken, 'revokedAt' | 'firstRead' | 'lastUsedAt'>,
  unavailable: boolean,
): ReadState {
  if (revokedAt) return 'revoked';
  if (unavailable) return 'offline';
  if (firstRead) return 'verified';
  if (lastUsedAt) return 'attempted';
  return firstRead === null ? 'unused' : 'unknown';
}

export const READ_BADGES: Readonly<Record<ReadState, { tone: StatusTone; label: string }>> = {
  revoked: { tone: 'neutral', label: 'Revoked' },
  offline: { tone: 'neutral', label: 'Service unavailable' },
  verified: { tone: 'pass', label: 'Read verified' },
  attempted: { tone: 'warn', label: 'Attempted' },
  unused: { tone: 'neutral', label: 'Never used' },
  unknown: { tone: 'neutral', label: 'History unavailable' },
};

const CLIENTS: readonly (readonly [RegExp, string])[] = [
  [/claude/i, 'Claude Code'],
  [/codex/i, 'Codex'],
  [/cursor/i, 'Cursor'],
  [/t3[- ]?code/i, 'T3 Code'],
  [/antigravity/i, 'Antigravity'],
  [/windsurf/i, 'Windsurf'],
];

function hostName(name: string): string {
  return CLIENTS.find(([pattern]) => pattern.test(name))?.[1] ?? 'MCP client';
}

interface ClientCall {
  agent: string;
  detail: string | null;
}

/** Which agent made a call, and what can be said of it. Null for what no agent did. */
export function clientFor(
  { actor, status, payloadJson }: Pick<ActivityEvent, 'actor' | 'status' | 'payloadJson'>,
  tokens: readonly Pick<McpToken, 'id' | 'label'>[],
): ClientCall | null {
  const { clientName, requiredGrant, durationMs } = (parseJson(payloadJson) ?? {}) as Record<string, unknown>;
  const client = typeof clientName === 'string' ? clientName : null;
  if (client === null && !actor.startsWith('profile:')) return null;
  const agent = tokens.find(({ id }) => id === actor)?.label ?? hostName(client ?? actor);
  if (status === 'error' && (requiredGrant === 'read' || requiredGrant === 'write')) {
    return { agent, detail: `Requires ${requiredGrant} access` };
  }
  const isTimed = typeof durationMs === 'number' && Number.isInteger(durationMs) && durationMs >= 0;
  return { agent, detail: isTimed ? `${formatInt(durationMs)} ms` : null };
}
