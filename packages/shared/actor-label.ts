import { keyToWords, upperFirst } from './key-to-words.ts';
import { ownEntry } from './own-entry.ts';

/** The coding agents as their makers call them. */
export const MCP_CLIENT_LABELS = {
  't3-code': 'T3 Code',
  'claude-code': 'Claude Code',
  codex: 'Codex',
  cursor: 'Cursor',
  antigravity: 'Antigravity',
  windsurf: 'Windsurf',
} as const;

/** Who did something. The names are those of the agent tokens known to the caller, by profile id. */
export function actorLabel(
  actor: string | null | undefined,
  names: Readonly<Record<string, string>> = {},
): string {
  if (!actor) return 'Unknown';
  if (actor === 'owner') return 'You';
  const id = actor.replace(/^(profile|agent|token):/, '');
  const known = ownEntry(names, id) || ownEntry(names, actor) || ownEntry(MCP_CLIENT_LABELS, id);
  if (known) return known;
  return /^[\da-f]{8}-[\da-f]{4}-/i.test(id) ? 'An agent token' : upperFirst(keyToWords(id));
}
