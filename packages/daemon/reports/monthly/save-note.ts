/*
 * Stores or removes the owner's note for one site and month, and answers the text as it was kept,
 * or null if there is none now.
 */
import { deleteReportNote, saveReportNote } from '#engine/storage/workspace/report-notes.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { asItReads } from '#shared/unseen-characters.ts';
import { requireSite } from '../../sites/require-site.ts';

/** Keeps what the owner says in a month's report. An empty note takes it out. */
export function saveNote(
  workspace: WorkspaceStore,
  { siteUid, month, note }: DaemonInput<'reports.saveNote'>,
): DaemonOutput<'reports.saveNote'> {
  requireSite(workspace, { siteUid });
  // Trimmed before the test, so a note of nothing but spaces counts as empty and deletes the one
  // kept before.
  const text = asItReads(note).trim();
  if (text) saveReportNote(workspace, siteUid, month, text);
  else deleteReportNote(workspace, siteUid, month);
  return { siteUid, month, note: text || null };
}
