import { saveDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import {
  deleteLocalProofItem,
  listLocalProofItems,
  upsertLocalProofItem,
} from '#engine/storage/workspace/local-proof-items.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { plural } from '#shared/plain-number.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceLog } from '../log/service-log.ts';
import { slug } from './anonymous-job.ts';
import { harmlessWords } from './harmless-words.ts';
import { jobDigest } from './job-digest.ts';
import { jobsOfAgents } from './proven-jobs.ts';
import { workDone } from './work-done.ts';

/** The key in `workspace_meta` for when this was done. */
const CLEANED_AT = 'proof.imports_cleaned_at';

/**
 * Earlier imports kept more of a description than the work done. Once, all that they stored is cleaned as an import is
 * today: everything or, when it is cut short, nothing yet.
 */
export function cleanEarlierImports(workspace: WorkspaceStore, log: ServiceLog): void {
  if (workspace.getMeta(CLEANED_AT) !== null) return;
  const deleted = joinWrites(workspace.db, () => {
    workspace.setMeta(CLEANED_AT, isoUtcNow());
    return listSites(workspace).reduce((sum, { site_uid }) => sum + cleanSite(workspace, site_uid), 0);
  });
  if (deleted > 0) log.info(`Deleted ${plural(deleted, 'imported job')} that told nothing of the work.`);
}

/** Answers how many jobs had nothing left to tell, and so were deleted. */
function cleanSite(workspace: WorkspaceStore, siteUid: string): number {
  const imported = listLocalProofItems(workspace, siteUid).filter(({ source }) => source.endsWith('_csv'));
  if (imported.length === 0) return 0;
  const isHarmless = harmlessWords();
  const ofAgents = jobsOfAgents(workspace, siteUid);
  const earlier: string[] = [];
  let deleted = 0;
  for (const item of imported) {
    const summary = workDone(item.summary, isHarmless);
    const serviceSlug = slug(workDone(item.service_slug.replaceAll('-', ' '), isHarmless));
    // What an agent recorded may come again: by that, the owner vouches for it.
    if (summary !== item.summary && !ofAgents.has(item.id)) {
      earlier.push(jobDigest(item.locality, item.job_date, item.summary));
    }
    if (summary === '') {
      deleteLocalProofItem(workspace, item.id);
      deleted += 1;
    } else if (summary !== item.summary || serviceSlug !== item.service_slug) {
      upsertLocalProofItem(workspace, {
        id: item.id,
        siteUid,
        locality: item.locality,
        postcode: item.postcode,
        serviceSlug,
        jobDate: item.job_date,
        source: item.source,
        summary,
        assetPath: item.asset_path,
        reviewExcerpt: item.review_excerpt,
      });
    }
  }
  // Their exports would bring them back, as they don't read the same any more.
  saveDeletedRecords(workspace, siteUid, earlier);
  return deleted;
}
