import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { siteIdHash } from '#engine/backup/site-tombstones.ts';
import { consoleLogPathFor, logPathFor } from '#engine/daemon/log-paths.ts';
import {
  deleteLeftBuilds,
  deleteLogEntries,
  deleteSiteEvidence,
  deleteSiteReports,
  findSiteFiles,
} from '#engine/site-data/site-files.ts';
import { siteNamer } from '#engine/site-data/site-identity.ts';
import {
  deleteSiteRows,
  type SoughtSite,
  soughtSite,
  type TreatedRows,
} from '#engine/site-data/site-rows.ts';
import { forgetSiteOfJob } from '#engine/storage/control/jobs.ts';
import { recordPurgeTombstone } from '#engine/storage/control/purge-tombstones.ts';
import { foldLogs } from '#engine/storage/generations/compact-workspace.ts';
import type { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { leaveTasksToOthers } from '#engine/storage/spend/pending-tasks.ts';
import { endRemovalOf, listSitesUnderRemoval } from '#engine/storage/workspace/site-removal.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { SitePurgeResult } from '#shared/daemon-registry/outputs/site-removal.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plural } from '#shared/plain-number.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import { alone } from '../backup/alone.ts';
import { overwriteRecords } from '../backup/overwrite-records.ts';
import { CRAWL_BROWSER_DIRNAME } from '../crawl/page-renderer.ts';
import { deleteSyncToken } from '../enquiries/enquiry-source.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { deleteSecretsOfSite } from '../publishing/publish-targets.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireIdentity } from '../sites/require-identity.ts';
import { publishedCopies, takeDownCopies } from './published-copies.ts';
import { backupsWith, outOfReach } from './removal-plan.ts';

/** What has been removed so far. Without a digest, the site's rows are not all gone yet. */
type Removed = SitePurgeResult;

const STEPS = 7;
const STORES = 4;
const DAMAGED_COPY = 'An older copy of the workspace that is damaged: clear it away under Backups and data.';
const OWN_FILES = 'of your own in the reports folder';
/** Somebody's long reading keeps a log from being emptied. */
const LONGEST_WAIT_MS = 120_000;

/**
 * Deletes all that is held about a site. It can be cut short at any moment: until the end the site stays hidden by its
 * mark, and each step finds what an earlier try has left. The job names the site only as long as that is needed.
 */
export async function removeSite({ siteUid }: { siteUid?: string }, helpers: JobHelpers): Promise<Removed> {
  return alone(async () => {
    const earlier = helpers.cursor as Removed | null;
    const removed = earlier?.siteIdHash ? earlier : await deleteEverything(siteUid!, earlier, helpers);
    await cleanUp(removed, helpers);
    return removed;
  });
}

async function deleteEverything(
  siteUid: string,
  earlier: Removed | null,
  helpers: JobHelpers,
): Promise<Removed> {
  const { service, jobId, saveCursor } = helpers;
  const { stores, storeWork } = service;
  const { control, dfs, layout } = stores;
  const site = requireIdentity(stores.workspace, siteUid);
  if (!earlier) helpers.progress({ done: 0, total: STEPS, label: 'Taking down published reports' });
  const removed = earlier ?? (await nothingYet(service, siteUid));
  const begin = (done: number, label: string) => {
    saveCursor(removed);
    helpers.safePoint();
    helpers.progress({ done, total: STEPS, label });
  };
  const count = ({ deleted }: TreatedRows) => {
    removed.rows.push(...deleted);
    removed.rowsRemoved += sumOf(deleted, ({ rows }) => rows);
  };

  begin(1, 'Deleting reports and evidence');
  const sought = soughtSite(stores.workspace, site);
  await deleteFiles(service, sought, removed);
  begin(2, 'Deleting search figures');
  count(await storeWork.write('deleteSiteSearches', sought));
  begin(3, 'Deleting paid results');
  leaveTasksToOthers(dfs, siteUid);
  const paid = deleteSiteRows(dfs.db, 'dfs', sought);
  removed.spendRowsAnonymised += paid.blanked;
  count(paid);
  begin(4, 'Deleting the records');
  const older = await storeWork.write('cleanOlderCopies', { paths: olderCopies(stores), site: sought });
  removed.olderCopiesCleaned = older.cleaned;
  removed.olderCopiesSkipped = older.skipped;
  // Before the records, which tell whether the site has any.
  if (await deleteSyncToken(service, siteUid)) removed.secretsRemoved += 1;
  removed.secretsRemoved += await deleteSecretsOfSite(service, siteUid);
  if (older.skipped > 0 && !removed.cannotReach.includes(DAMAGED_COPY))
    removed.cannotReach.push(DAMAGED_COPY);
  count(deleteSiteRows(control.db, 'control', sought));
  count(deleteSiteRows(stores.workspace.db, 'workspace', sought));
  saveCursor(removed);

  begin(5, 'Cleaning the logs');
  for (const path of [logPathFor(layout.root), consoleLogPathFor(layout.root)]) {
    removed.logMentionsRemoved += await deleteLogEntries(path, siteNamer(site, sought.otherSites));
  }
  return joinWrites(control.db, () => {
    const purgedAt = isoUtcNow();
    const hash = siteIdHash(siteUid);
    const { tombstone_id: tombstoneId } = recordPurgeTombstone(control, {
      workspaceId: stores.authority.workspace_id,
      targetKind: 'site',
      targetId: hash,
      identitySha256: hash,
      purgedAt,
      actorId: 'owner',
      manifest: {
        rows: removed.rowsRemoved,
        blobs: removed.blobsDeleted,
        reports: removed.reportFilesDeleted,
      },
    });
    const whole = { ...removed, siteIdHash: hash, tombstoneId, purgedAt };
    forgetSiteOfJob(control, jobId, whole);
    return whole;
  });
}

async function deleteFiles(service: ServiceContext, site: SoughtSite, removed: Removed): Promise<void> {
  const { stores } = service;
  const { layout, workspace } = stores;
  const files = findSiteFiles(layout, workspace, olderCopies(stores), site.siteUid);
  removed.blobsKeptShared = files.blobs.intersection(files.blobsOfOthers).size;
  const reports = await deleteSiteReports(layout, site, files);
  removed.reportFilesDeleted += reports.deleted;
  // An earlier try may have told of them already.
  removed.cannotReach = removed.cannotReach.filter((sentence) => !sentence.includes(OWN_FILES));
  if (reports.left > 0) {
    const name = reports.left === 1 ? 'names' : 'name';
    removed.cannotReach.push(`${plural(reports.left, 'file')} ${OWN_FILES} that ${name} the site.`);
  }
  removed.blobsDeleted += await deleteSiteEvidence(layout, site, files);
  const active = service.jobs.active();
  await service.mirrors.deleteUnneeded();
  removed.worktreesDeleted += await deleteLeftBuilds(layout, new Set(active.map(({ id }) => id)));
  // What a browser that was killed kept of the site's pages. One that is at work for another site needs the folder.
  if (!active.some(({ kind }) => kind === 'crawl' || kind === 'report_export')) {
    await rm(join(layout.root, CRAWL_BROWSER_DIRNAME), { recursive: true, force: true, maxRetries: 5 });
  }
}

function olderCopies(stores: WorkspaceManager): string[] {
  return stores.listRetainedGenerationDbPaths().filter((path) => path !== stores.activeWorkspaceDbPath);
}

async function nothingYet(service: ServiceContext, siteUid: string): Promise<Removed> {
  const publishedCopiesRemoved = await takeDownCopies(service, siteUid);
  const copies = publishedCopies(service.stores.workspace, siteUid);
  const backups = await backupsWith(service, siteUid);
  return {
    siteIdHash: '',
    tombstoneId: '',
    purgedAt: '',
    rows: [],
    rowsRemoved: 0,
    spendRowsAnonymised: 0,
    olderCopiesCleaned: 0,
    olderCopiesSkipped: 0,
    blobsDeleted: 0,
    blobsKeptShared: 0,
    reportFilesDeleted: 0,
    worktreesDeleted: 0,
    // Builds have copies of their own, of which the repository knows nothing.
    repoWorktreesPruned: null,
    logMentionsRemoved: 0,
    secretsRemoved: 0,
    publishedCopiesRemoved,
    publishedCopiesLeftToOwner: copies.length,
    backups,
    cannotReach: outOfReach(service, siteUid, copies, backups),
  };
}

/** Takes away the mark, and then everything deleted out of the files in which it can still be read. */
async function cleanUp({ siteIdHash: hash }: Removed, { service, progress, safePoint }: JobHelpers) {
  const { workspace } = service.stores;
  for (const siteUid of listSitesUnderRemoval(workspace)) {
    if (siteIdHash(siteUid) === hash) endRemovalOf(workspace, siteUid);
  }
  progress({ done: 6, total: STEPS, label: 'Overwriting what was deleted' });
  // The warehouse last: where there is no room for that, the others no longer name the site.
  await overwriteRecords(service.stores, service.storeWork);
  safePoint();
  await service.storeWork.write('overwriteDeletedSearches', undefined);
  const folded = await foldLogs(service.stores, LONGEST_WAIT_MS);
  if (folded.length < STORES) {
    throw new AppError('busy', 'The databases are in use, so what was deleted could not be overwritten yet.');
  }
}
