import { parseJson } from '#shared/parse-json.ts';
import { textsIn } from '#shared/texts-in.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the key in `workspace_meta` under which digests of what agents recorded as facts are kept. */
const AGENT_FACTS_PREFIX = 'site.agent_facts.';

/** Remembers that nobody but an agent has said so yet. The facts' own table has no column for it. */
export function saveAgentFact(workspace: WorkspaceStore, siteUid: string, digest: string): void {
  const digests = new Set([...listAgentFacts(workspace, siteUid), digest]);
  workspace.setMeta(AGENT_FACTS_PREFIX + siteUid, JSON.stringify([...digests]));
}

/** Forgets all others. */
export function keepAgentFacts(workspace: WorkspaceStore, siteUid: string, kept: ReadonlySet<string>): void {
  const digests = listAgentFacts(workspace, siteUid).intersection(kept);
  workspace.setMeta(AGENT_FACTS_PREFIX + siteUid, JSON.stringify([...digests]));
}

export function listAgentFacts(workspace: WorkspaceStore, siteUid: string): ReadonlySet<string> {
  return new Set(textsIn(parseJson(workspace.getMeta(AGENT_FACTS_PREFIX + siteUid) ?? '[]')));
}
