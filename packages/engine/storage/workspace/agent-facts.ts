import { parseJson } from '#shared/parse-json.ts';
import { textsIn } from '#shared/texts-in.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/** Before a site's id: the keys in `workspace_meta` under which digests of what agents said are kept. */
const PREFIXES = {
  /** What nobody but an agent has said yet. The facts' own table has no column for it. */
  recorded: 'site.agent_facts.',
  /** What of it the service wrote into the facts file. What else the file says is not an agent's, even if it is the same. */
  written: 'site.agent_facts_written.',
} as const;
/** Where versions noted that which began with nothing, whatever had been written by then. */
const WRITTEN_BEFORE = 'site.agent_facts_in_file.';

export type AgentFacts = keyof typeof PREFIXES;

export function saveAgentFacts(
  workspace: WorkspaceStore,
  siteUid: string,
  which: AgentFacts,
  digests: ReadonlySet<string>,
): void {
  const note = (kind: AgentFacts, kept: ReadonlySet<string>) =>
    workspace.setMeta(PREFIXES[kind] + siteUid, JSON.stringify([...kept]));
  // What is recorded from now on isn't in the file yet.
  note('written', listAgentFacts(workspace, siteUid, 'written'));
  note(which, digests);
}

export function listAgentFacts(
  workspace: WorkspaceStore,
  siteUid: string,
  which: AgentFacts,
): ReadonlySet<string> {
  const noted = (prefix: string) => textsIn(parseJson(workspace.getMeta(prefix + siteUid) ?? '[]'));
  if (which === 'recorded' || workspace.getMeta(PREFIXES.written + siteUid) !== null)
    return new Set(noted(PREFIXES[which]));
  const written = noted(WRITTEN_BEFORE);
  // Without a note, all that agents had recorded by then counts as written.
  return new Set(written.length > 0 ? written : noted(PREFIXES.recorded));
}
