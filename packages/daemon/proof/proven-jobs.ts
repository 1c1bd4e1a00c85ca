import { type LocalProofItemRow, listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import { listProofRecorders } from '#engine/storage/workspace/proof-recorders.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { jobDigest } from './job-digest.ts';

/**
 * The jobs that prove where a business has worked, for a Work Order of the given time. An agent's work is held against
 * them, so what an agent recorded is left out until the owner has added it too.
 */
export function provenJobs(
  workspace: WorkspaceStore,
  site: SiteRow,
  orderedAt = isoUtcNow(),
): LocalProofItemRow[] {
  const recorders = listProofRecorders(workspace, site.site_uid);
  return listLocalProofItems(workspace, site.site_uid).filter(({ id, job_date, created_at }) => {
    const recorder = recorders.get(id);
    // Where a job is from before this was kept, an agent could have recorded any that came after the order.
    const isVouchedFor = recorder === undefined ? created_at <= orderedAt : recorder === 'owner';
    return isVouchedFor && !isToCome(site, job_date);
  });
}

/** Whether a day is still to come both where the site is and where the owner sits. */
export function isToCome(site: SiteRow, day: string): boolean {
  const now = new Date();
  return day > dayOfSite(site, now) && day > dayOfSite(null, now);
}

/** An import never brings a review or a picture, and whoever adds a job can call it imported. */
export function isImported({ source, review_excerpt, asset_path }: LocalProofItemRow): boolean {
  return source.endsWith('_csv') && !review_excerpt && !asset_path;
}

/** The ids of the jobs that only agents have recorded. */
export function jobsOfAgents(workspace: WorkspaceStore, siteUid: string): Set<string> {
  const recorders = [...listProofRecorders(workspace, siteUid)];
  return new Set(recorders.flatMap(([id, recorder]) => (recorder === 'owner' ? [] : id)));
}

/** The same, by what the jobs say. */
export function jobsOfAgentsByDigest(workspace: WorkspaceStore, siteUid: string): Map<string, string[]> {
  const ofAgents = jobsOfAgents(workspace, siteUid);
  const ids = new Map<string, string[]>();
  for (const { id, locality, job_date, summary } of listLocalProofItems(workspace, siteUid)) {
    if (!ofAgents.has(id)) continue;
    ids.getOrInsertComputed(jobDigest(locality, job_date, summary), () => []).push(id);
  }
  return ids;
}
