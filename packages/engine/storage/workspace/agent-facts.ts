import { parseJson } from '#shared/parse-json.ts';
import { textsIn } from '#shared/texts-in.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the keys in `workspace_meta` under which digests of what agents said are kept. */
const PREFIXES = {
  /** What nobody but an agent has said yet. The facts' own table has no column for it. */
  recorded: 'site.agent_facts.',
  /** What of it the service wrote into the facts file. What else the file says is not an agent's, even if it is the same. */
  written: 'site.agent_facts_in_file.',
} as const;

export type AgentFacts = keyof typeof PREFIXES;

export function saveAgentFacts(
  workspace: WorkspaceStore,
  siteUid: string,
  which: AgentFacts,
  digests: ReadonlySet<string>,
): void {
  workspace.setMeta(PREFIXES[which] + siteUid, JSON.stringify([...digests]));
}

export function listAgentFacts(
  workspace: WorkspaceStore,
  siteUid: string,
  which: AgentFacts,
): ReadonlySet<string> {
  return new Set(textsIn(parseJson(workspace.getMeta(PREFIXES[which] + siteUid) ?? '[]')));
}
