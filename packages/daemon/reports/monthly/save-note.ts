import {
  deleteReportNote,
  getReportNote,
  isAgentsReportNote,
  saveReportNote,
} from '#engine/storage/workspace/report-notes.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { Caller } from '../../caller.ts';
import { ownerActNeeded } from '../../server/refusals.ts';
import { requireSite } from '../../sites/require-site.ts';

/**
 * Keeps what the owner says in a month's report. An empty note takes it out. An agent may draft one, and changes none of
 * the owner's: clients read it under the owner's name.
 */
export function saveNote(
  workspace: WorkspaceStore,
  { siteUid, month, note }: DaemonInput<'reports.saveNote'>,
  caller: Caller,
): DaemonOutput<'reports.saveNote'> {
  requireSite(workspace, { siteUid });
  const isAgents = caller.role !== 'owner';
  const isOwners =
    getReportNote(workspace, siteUid, month) !== null && !isAgentsReportNote(workspace, siteUid, month);
  if (isAgents && isOwners) throw ownerActNeeded('reports.saveNote', "change the note in the month's report");
  const text = note.trim();
  if (text) saveReportNote(workspace, siteUid, month, { note: text, isAgents });
  else deleteReportNote(workspace, siteUid, month);
  return { siteUid, month, note: text || null };
}
