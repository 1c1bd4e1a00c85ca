/*
 * Words the empty list of ranked actions: with a last snapshot time it names that moment, without
 * one it suggests a first run.
 */
import { formatTimestamp } from '../../../../components/format/dates.ts';

export function nextActionsEmptyText(lastSnapshotAt: string | null | undefined): string {
  return lastSnapshotAt
    ? `No ranked actions. The last Free Snapshot finished ${formatTimestamp(lastSnapshotAt)}; actions appear here when one finds something worth doing.`
    : 'No ranked actions yet. Run a Free Snapshot (US$0) to diagnose quick wins and findings.';
}
