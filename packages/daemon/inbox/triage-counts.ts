/*
 * Counts the open entries by severity with one grouped query over the sites that are not being
 * purged, then adds the groups up to a total.
 */
import { all } from '#engine/storage/query.ts';
import { NOT_BEING_PURGED } from '#engine/storage/workspace/site-removal.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { TriageCounts, TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';

/** How many entries are open in the Inbox. */
export function triageCounts({ db }: WorkspaceStore): TriageCounts {
  const groups = all<{ severity: TriageSeverity; entries: number }>(
    db,
    `SELECT severity, count(*) AS entries FROM v_triage_inbox JOIN sites USING (site_uid)
     WHERE ${NOT_BEING_PURGED} GROUP BY severity`,
  );
  // GROUP BY returns no row for a severity without entries, so these zeros stand for it.
  const counts = { high: 0, medium: 0, info: 0, total: 0 };
  for (const { severity, entries } of groups) {
    counts[severity] = entries;
    counts.total += entries;
  }
  return counts;
}
