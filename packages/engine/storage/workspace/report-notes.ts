import { joinWrites } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * What the owner says in a site's report of a month, such as "2026-11". It stands in `workspace_meta`, under a key with
 * the site's id, and so goes with the site.
 */
export function getReportNote(workspace: WorkspaceStore, siteUid: string, month: string): string | null {
  return workspace.getMeta(keyOf(siteUid, month));
}

/** Whether an agent wrote it, and not the owner. */
export function isAgentsReportNote(workspace: WorkspaceStore, siteUid: string, month: string): boolean {
  return workspace.getMeta(agentsKeyOf(siteUid, month)) !== null;
}

export function saveReportNote(
  workspace: WorkspaceStore,
  siteUid: string,
  month: string,
  { note, isAgents }: { note: string; isAgents: boolean },
): void {
  joinWrites(workspace.db, () => {
    workspace.setMeta(keyOf(siteUid, month), note);
    if (isAgents) workspace.setMeta(agentsKeyOf(siteUid, month), 'true');
    else workspace.deleteMeta(agentsKeyOf(siteUid, month));
  });
}

export function deleteReportNote(workspace: WorkspaceStore, siteUid: string, month: string): void {
  joinWrites(workspace.db, () => {
    workspace.deleteMeta(keyOf(siteUid, month));
    workspace.deleteMeta(agentsKeyOf(siteUid, month));
  });
}

function keyOf(siteUid: string, month: string): string {
  return `site.report_note.${siteUid}.${month}`;
}

function agentsKeyOf(siteUid: string, month: string): string {
  return `${keyOf(siteUid, month)}.by_agent`;
}
