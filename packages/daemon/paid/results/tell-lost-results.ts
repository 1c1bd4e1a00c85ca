import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { claimIntentEntry, listMaterialisableEntries } from '#engine/storage/spend/intent-entries.ts';
import { getPendingTask } from '#engine/storage/spend/pending-tasks.ts';
import {
  finishCollectionRun,
  getLatestFinishedRun,
  startCollectionRun,
} from '#engine/storage/workspace/collection-runs.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { plural } from '#shared/plain-number.ts';
import { type Missing, readMissing } from '../../missing/missing.ts';
import type { Stored } from '../../service-context.ts';

/**
 * Tells the owner of each site's results that were paid for and will never come. The run that bought them went well, and
 * says nothing of it.
 */
export function tellLostResults({ stores }: Stored): void {
  const { dfs, workspace } = stores;
  const lost = listMaterialisableEntries(dfs).flatMap((entry) => {
    const { status, last_error: why } = getPendingTask(dfs, entry.cache_key, entry.sample_index)!;
    return status === 'completed' ? [] : { ...entry, why };
  });
  for (const [siteUid, ofSite] of Map.groupBy(lost, ({ site_uid }) => site_uid)) {
    if (siteUid !== null && getSite(workspace, siteUid)) {
      // Only the latest run is told of, and results get lost one after another.
      const before = safeJsonObject(getLatestFinishedRun(workspace, siteUid, 'dfs_paid')?.summary_json);
      const lostResults = ofSite.length + Number(before.lostResults ?? 0);
      const results = plural(
        lostResults,
        'result that was paid for never came',
        'results that were paid for never came',
      );
      const missing: Missing[] = [
        ...readMissing(before.missing).filter(({ reason }) => reason !== 'result_lost'),
        { reason: 'result_lost', text: `${results}. ${ofSite[0]!.why ?? ''}`.trim() },
      ];
      const { id } = startCollectionRun(workspace, { siteUid, runKind: 'dfs_paid' });
      finishCollectionRun(workspace, id, { status: 'partial', summary: { missing, lostResults } });
    }
    for (const { intent_id, entry_index } of ofSite) claimIntentEntry(dfs, intent_id, entry_index);
  }
}
