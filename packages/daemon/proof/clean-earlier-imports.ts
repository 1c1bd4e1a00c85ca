import { digestOf, saveDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listLocalProofItems, upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { harmlessWords, type IsHarmless } from './harmless-words.ts';
import { INSTEAD_OF, jobDigest } from './job-digest.ts';
import { isImported, jobsOfAgents } from './proven-jobs.ts';
import { slug } from './slug.ts';
import { TELLING_WORDS } from './telling-words.ts';
import { LONGEST_SUMMARY, workDone } from './work-done.ts';

/** The key in `workspace_meta` for a digest of the telling words by which this was done last. Earlier versions kept its time there. */
const CLEANED_BY = 'proof.imports_cleaned_at';

/**
 * Earlier imports kept more of a description than the work done. Once, and again when there are other telling words, what
 * they stored is cleaned as an import is today: everything or, when it is cut short, nothing yet.
 */
export function cleanEarlierImports(workspace: WorkspaceStore): void {
  const before = workspace.getMeta(CLEANED_BY);
  const words = digestOf(TELLING_WORDS.source);
  if (before === words) return;
  const isHarmless = harmlessWords();
  joinWrites(workspace.db, () => {
    workspace.setMeta(CLEANED_BY, words);
    for (const { site_uid } of listSites(workspace)) {
      cleanSite(workspace, site_uid, isHarmless, before !== null);
    }
  });
}

function cleanSite(
  workspace: WorkspaceStore,
  siteUid: string,
  isHarmless: IsHarmless,
  isAgain: boolean,
): void {
  const ofAgents = jobsOfAgents(workspace, siteUid);
  const earlier: string[] = [];
  for (const job of listLocalProofItems(workspace, siteUid)) {
    const { id, locality, postcode, job_date: jobDate, source } = job;
    // No import has brought a longer text either.
    if (!isImported(job) || job.summary.length > LONGEST_SUMMARY) continue;
    // What is clean would lose a little each time, as "day 1" its number.
    if (isAgain && !TELLING_WORDS.test(`${job.summary}\n${job.service_slug}`)) continue;
    const service = workDone(job.service_slug.replaceAll('-', ' '), isHarmless);
    const serviceSlug = slug(service);
    // Also a job that tells nothing of the work proves where it was.
    const summary = workDone(job.summary, isHarmless) || service || 'Job done';
    if (summary === job.summary && serviceSlug === job.service_slug) continue;
    upsertLocalProofItem(workspace, {
      id,
      siteUid,
      locality,
      postcode,
      serviceSlug,
      jobDate,
      source,
      summary,
    });
    if (isAgain || ofAgents.has(id)) continue;
    earlier.push(
      jobDigest(locality, jobDate, job.summary),
      INSTEAD_OF + jobDigest(locality, jobDate, summary),
    );
  }
  // Their exports go on saying what they said before. By one that names an agent's job, the owner vouches for it.
  if (earlier.length > 0) saveDeletedRecords(workspace, siteUid, earlier);
}
