import type { WorkspaceStore } from './workspace-store.ts';

/**
 * What the owner says in a site's report of a month, such as "2026-11". It stands in `workspace_meta`, under a key with
 * the site's id, and so goes with the site.
 */
export function getReportNote(workspace: WorkspaceStore, siteUid: string, month: string): string | null {
  return workspace.getMeta(keyOf(siteUid, month));
}

export function saveReportNote(
  workspace: WorkspaceStore,
  siteUid: string,
  month: string,
  note: string,
): void {
  workspace.setMeta(keyOf(siteUid, month), note);
}

export function deleteReportNote(workspace: WorkspaceStore, siteUid: string, month: string): void {
  workspace.deleteMeta(keyOf(siteUid, month));
}

function keyOf(siteUid: string, month: string): string {
  return `site.report_note.${siteUid}.${month}`;
}
