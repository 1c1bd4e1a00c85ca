import { isUtf8 } from 'node:buffer';
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { type Dirent, mkdtempSync, rmdirSync, statSync } from 'node:fs';
import { readdir, readFile, rm, rmdir, stat, writeFile } from 'node:fs/promises';
import { delimiter, isAbsolute, join, relative, resolve } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { promisify } from 'node:util';
import { AppError } from '#shared/errors/app-error.ts';
import type { DataDirLayout } from '../storage/data-dir.ts';
import { openToRead } from '../storage/generations/check-generation.ts';
import { isInside } from '../storage/is-inside.ts';
import { all } from '../storage/query.ts';
import { quietly } from '../storage/quietly.ts';
import { collectBlobRefsFromDb } from '../storage/workspace/blob-references.ts';
import type { WorkspaceStore } from '../storage/workspace/workspace-store.ts';
import { buildsDirOf } from './builds-dir.ts';
import { type SiteIdentity, siteNamer } from './site-identity.ts';
import type { SoughtSite } from './site-rows.ts';
import { isWeeklyOrBrief, unrecordedReport } from './unrecorded-report.ts';

/** The files that a site's records name, in the workspace and its older copies. */
export interface SiteFiles {
  /** Files that came later may belong to records that were not there yet. */
  foundAt: number;
  /** Evidence of the site, and of the others, by its digest */
  blobs: Set<string>;
  blobsOfOthers: Set<string>;
  /** Whole paths of its reports, and of those of others */
  reports: Set<string>;
  reportsOfOthers: Set<string>;
  /** The digests of its reports, by which they are known wherever the owner has moved them */
  reportDigests: Set<string>;
}

export interface DeletedReports {
  deleted: number;
  /** Files of the owner's own that name the site, and stay */
  left: number;
}

/** The service writes none as large, and the owner's own may be films. */
const LARGEST_REPORT = 64 * 1024 * 1024;

/** Looks into the workspace in use, and into its older copies. */
export function findSiteFiles(
  { root, reportsDir }: DataDirLayout,
  workspace: WorkspaceStore,
  olderCopies: readonly string[],
  siteUid: string,
): SiteFiles {
  const files: SiteFiles = {
    foundAt: timeOnDrive(root),
    blobs: new Set(),
    blobsOfOthers: new Set(),
    reports: new Set(),
    reportsOfOthers: new Set(),
    reportDigests: new Set(),
  };
  addFilesOf(files, reportsDir, workspace.db, siteUid);
  for (const path of olderCopies) {
    // One that is damaged, or lacks a table, names what can be read of it.
    quietly(() => {
      using db = openToRead(path);
      addFilesOf(files, reportsDir, db, siteUid);
    });
  }
  return files;
}

function addFilesOf(files: SiteFiles, reportsDir: string, db: DatabaseSync, siteUid: string): void {
  for (const sha256 of collectBlobRefsFromDb(db, { siteUid, others: false })) files.blobs.add(sha256);
  for (const sha256 of collectBlobRefsFromDb(db, { siteUid, others: true })) files.blobsOfOthers.add(sha256);
  // An older copy may lack the column of the PDF.
  for (const report of all<Record<string, unknown>>(db, 'SELECT * FROM report_exports')) {
    const isOwn = report.site_uid === siteUid;
    const paths = isOwn ? files.reports : files.reportsOfOthers;
    if (isOwn && typeof report.blob_sha256 === 'string') files.reportDigests.add(report.blob_sha256);
    for (const file of [report.file_path, report.pdf_path]) {
      if (typeof file !== 'string') continue;
      const path = resolve(reportsDir, file);
      // A PDF is recorded by its whole path, which is another one since the data folder was moved.
      paths.add(path).add(path.replace(/\.html$/, '.pdf'));
    }
  }
}

/** Deletes the evidence that only the site's records name, and what nobody's name and that tells of the site. */
export async function deleteSiteEvidence(
  { evidenceBlobsDir }: DataDirLayout,
  site: SoughtSite,
  files: SiteFiles,
): Promise<number> {
  let deleted = 0;
  for (const path of await filesIn(evidenceBlobsDir)) {
    const name = path.slice(-64);
    if (files.blobsOfOthers.has(name)) continue;
    if (!files.blobs.has(name) && !(await tellsOf(path, site, files.foundAt))) continue;
    await rm(path, { force: true });
    deleted += 1;
  }
  return deleted;
}

/**
 * Deletes what the service wrote about the site into the reports folder. The owner keeps files of their own there, which
 * stay, and so does what belongs to another site, whoever is named in it: an agency's own address stands in the reports
 * of all its clients.
 */
export async function deleteSiteReports(
  { root, reportsDir }: DataDirLayout,
  site: SoughtSite,
  files: SiteFiles,
): Promise<DeletedReports> {
  const { reports, reportsOfOthers, reportDigests, blobsOfOthers } = files;
  const isNamedAfterIt = pathNamer([site]);
  const isNamedAfterOther = pathNamer(site.otherSites);
  const isUnrecorded = unrecordedReport(site);
  const namesSite = siteNamer(site, site.otherSites);
  const own = new Set([...reports].filter((path) => isInside(path, root) && !reportsOfOthers.has(path)));
  let left = 0;
  for (const path of await filesIn(reportsDir)) {
    const name = relative(reportsDir, path);
    if (own.has(path) || reportsOfOthers.has(path) || isNamedAfterOther(name)) continue;
    // The owner may have put something else beside the briefs.
    if (isNamedAfterIt(name) && isWeeklyOrBrief(name)) {
      own.add(path);
      continue;
    }
    const { size, mtimeMs } = await stat(path);
    const content = size > LARGEST_REPORT ? Buffer.alloc(0) : await readFile(path);
    const digest = sha256(content);
    if (blobsOfOthers.has(digest)) continue;
    const text = content.toString(isUtf8(content) ? 'utf8' : 'latin1');
    const wasThere = mtimeMs < files.foundAt;
    if (reportDigests.has(digest) || (wasThere && isUnrecorded(name, text))) own.add(path);
    else if (wasThere && (namesSite(name) || namesSite(text))) left += 1;
  }
  for (const path of own) await rm(path, { force: true });
  // Briefs lie in a folder that is named after the site. It stays for as long as there is anything else in it.
  for (const { name } of await namesIn(reportsDir)) {
    if (isNamedAfterIt(name)) await rmdir(join(reportsDir, name)).catch(() => {});
  }
  return { deleted: own.size, left };
}

/** Weekly reports and briefs have no record: the id of their site is in their path, or its digest. */
function pathNamer(sites: readonly SiteIdentity[]): (path: string) => boolean {
  const names = sites.flatMap(({ siteUid }) => [siteUid, sha256(siteUid)]);
  return (path) => names.some((name) => path.includes(name));
}

/** Deletes the folders of builds that were cut short, whichever site they were of: nobody goes on with them. */
export async function deleteLeftBuilds(
  layout: DataDirLayout,
  activeJobs: ReadonlySet<string>,
): Promise<number> {
  let deleted = 0;
  for (const folder of new Set([layout.worktreesDir, buildsDirOf(layout)])) {
    for (const { name } of await namesIn(folder)) {
      if (activeJobs.has(name)) continue;
      await deleteBuild(join(folder, name));
      deleted += 1;
    }
  }
  return deleted;
}

/**
 * Deletes the folder of a build. What ran there may have closed folders to everybody, or have made so many, one in the
 * other, that no path leads to the last.
 */
export async function deleteBuild(folder: string): Promise<void> {
  try {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  } catch (error) {
    if (process.platform === 'win32') throw error;
    const run = promisify(execFile);
    // Files keep their rights: they can be the very ones that the site's repository has installed.
    const opens = ['-type', 'd', '!', '-perm', '-700', '-execdir', 'chmod', 'u+rwx', '{}', ';'];
    // It refuses to run programs where any of them could be in the folder that it looks at.
    const PATH = process.env.PATH?.split(delimiter).filter(isAbsolute).join(delimiter);
    await run('find', [folder, ...opens], { env: { PATH } }).catch(() => {});
    await run('rm', ['-rf', folder]).catch(() => {
      throw new AppError(
        'storage_unavailable',
        `The system doesn't let the folder of a build be deleted: ${folder}`,
        {},
        'Delete it yourself, then try again.',
      );
    });
  }
}

/** Takes the entries that name the site out of a log. The file stays the same one, since somebody may write to it. */
export async function deleteLogEntries(path: string, namesSite: (text: string) => boolean): Promise<number> {
  const log = await readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '';
    throw error;
  });
  // Whatever belongs to an entry is indented.
  const entries = log.split(/\n(?=\S)/);
  const kept = entries.filter((entry) => !namesSite(entry));
  if (kept.length < entries.length) {
    const text = kept.join('\n');
    await writeFile(path, text === '' || text.endsWith('\n') ? text : `${text}\n`, { mode: 0o600 });
  }
  return entries.length - kept.length;
}

/** The time as files are dated there: the computer's clock may have been set meanwhile, and a drive may have its own. */
function timeOnDrive(folder: string): number {
  const probe = mkdtempSync(join(folder, '.time-'));
  try {
    return statSync(probe).mtimeMs;
  } finally {
    rmdirSync(probe);
  }
}

/** Whether a file names the site by its id or address: its name can be a word like any other. */
async function tellsOf(path: string, { otherSites, ...site }: SoughtSite, before: number): Promise<boolean> {
  if ((await stat(path)).mtimeMs >= before) return false;
  const content = await readFile(path);
  const isLikely = [site.siteUid, site.domain].some((name) => name !== '' && content.includes(name));
  return isLikely && siteNamer({ ...site, slug: '', name: '' }, otherSites)(content.toString('latin1'));
}

function sha256(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(orNone);
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

function namesIn(folder: string): Promise<Dirent[]> {
  return readdir(folder, { withFileTypes: true }).catch(orNone);
}

function orNone(error: NodeJS.ErrnoException): Dirent[] {
  if (error.code === 'ENOENT') return [];
  throw error;
}
