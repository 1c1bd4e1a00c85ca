import { existsSync } from 'node:fs';
import { findBackups } from '#engine/backup/find-backups.ts';
import { restoredCopies } from '#engine/backup/restore-backup.ts';
import { previousDataDirs } from '#engine/daemon/inspect-stores.ts';
import type { SiteIdentity } from '#engine/site-data/site-identity.ts';
import { countSiteRows, soughtSite } from '#engine/site-data/site-rows.ts';
import { copiesOfReplaced } from '#engine/storage/copies-of-replaced.ts';
import { isBeingPurged } from '#engine/storage/workspace/site-removal.ts';
import { getSiteIncludingHidden, listSites } from '#engine/storage/workspace/sites.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import type { SitePurgeBackupFile, SitePurgePlan } from '#shared/daemon-registry/outputs/site-removal.ts';
import { plural } from '#shared/plain-number.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireIdentity } from '../sites/require-identity.ts';
import { type PublishedCopy, publishedCopies } from './published-copies.ts';

const MOST_BACKUPS = 200;

/** What removing a site would take with it, and what stands in its way. */
export async function removalPlan(service: ServiceContext, siteUid: string): Promise<SitePurgePlan> {
  const { control, dfs, workspace } = service.stores;
  const site = requireIdentity(workspace, siteUid);
  const sought = soughtSite(workspace, site);
  const spend = countSiteRows(dfs.db, 'dfs', sought);
  const counted = [
    await service.storeWork.read('countSiteRecords', sought),
    await service.storeWork.read('countSiteSearches', sought),
    spend,
    countSiteRows(control.db, 'control', sought),
  ];
  const copies = publishedCopies(workspace, siteUid);
  const backups = await backupsWith(service, siteUid);
  return {
    ...site,
    confirmPhrase: confirmPhrase(site),
    inProgress: isBeingPurged(workspace, siteUid),
    rows: counted.flatMap(({ deleted }) => deleted),
    spendRowsToAnonymise: spend.blanked,
    publishedCopies: copies,
    blockingJobs: blockingJobs(service, siteUid).map(({ id, kind, state }) => ({ id, kind, state })),
    backups,
    cannotReach: outOfReach(service, siteUid, copies, backups),
  };
}

export function confirmPhrase({ slug }: SiteIdentity): string {
  return `purge ${slug}`;
}

/**
 * Jobs that could write to the site: its own, and those that go over all sites. What the service began on it by itself is
 * cancelled, and backups and removals take turns anyway.
 */
export function blockingJobs({ jobs }: ServiceContext, siteUid: string): JobView[] {
  return jobs
    .active()
    .filter((job) => job.siteUid === null || (job.siteUid === siteUid && job.actor !== 'scheduler'))
    .filter(({ kind }) => kind !== 'site_purge' && !kind.startsWith('backup_'));
}

/** The backups from the site's time. */
export async function backupsWith({ stores }: Stored, siteUid: string): Promise<SitePurgeBackupFile[]> {
  const since = getSiteIncludingHidden(stores.workspace, siteUid)?.created_at ?? '';
  const found = await findBackups({ dataDir: stores.layout.root, limit: MOST_BACKUPS });
  return found
    .filter(({ modifiedAt }) => Date.parse(modifiedAt) >= (Date.parse(since) || 0))
    .map(({ path, bytes, modifiedAt }) => ({ path, bytes, modifiedAt }));
}

/** In sentences that don't name the site, since the removal's own job keeps them. */
export function outOfReach(
  { stores }: Stored,
  siteUid: string,
  copies: readonly PublishedCopy[],
  backups: readonly SitePurgeBackupFile[],
): string[] {
  const { layout, workspace } = stores;
  const site = getSiteIncludingHidden(workspace, siteUid);
  const left = copies.filter(({ removableByApp }) => !removableByApp).length;
  const hasOthers = listSites(workspace).some(({ site_uid }) => site_uid !== siteUid);
  // One that can't be looked at must not stand in the way.
  const hasCode = existsSync(site?.repo_path ?? '');
  return [
    backups.length > 0 &&
      `${plural(backups.length, 'backup')} made while the site was here: delete the files yourself, or let newer ones take their place.`,
    previousDataDirs(layout.root).length > 0 &&
      'The data folder from before a restore, which lies beside the one in use: delete it yourself.',
    restoredCopies(layout.root).length > 0 &&
      'A restored backup that was not switched to, in a folder beside the data folder: delete it yourself.',
    copiesOfReplaced(layout.root).length > 0 &&
      'What a database held before another program replaced it: delete the files with “-until-” in their names from the data folder yourself.',
    left > 0 && `${plural(left, 'published report')} at hosts that the app cannot reach.`,
    hasCode && 'The code folder: nothing in it is changed.',
    hasOthers &&
      'What belongs to your other sites, such as their reports, Work Orders and search results, where this one may be named.',
    'Files that you saved outside the data folder, and what Google, DataForSEO and other services keep themselves.',
  ].filter((sentence) => typeof sentence === 'string');
}
