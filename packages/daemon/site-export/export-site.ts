/*
 * Gathers a site's tables, evidence and reports into one zip file. The tables are first written as
 * CSV files into a working folder, while evidence and reports are read from where they lie. The
 * archive grows under a temporary name, is read back and compared with the list of entries, and
 * only then gets its final name. Both the working folder and the temporary file are removed
 * however the job ends.
 */
import { randomBytes } from 'node:crypto';
import { globSync, lstatSync, rmSync, statSync } from 'node:fs';
import { basename, join, relative, sep } from 'node:path';
import { createCopiesFolder } from '#engine/backup/copy-stores.ts';
import { weeklyDigestFileName } from '#engine/reports/weekly-digest-path.ts';
import { findSiteFiles } from '#engine/site-data/site-files.ts';
import type { DataDirLayout } from '#engine/storage/data-dir.ts';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { isInside } from '#engine/storage/is-inside.ts';
import { nameNewFile } from '#engine/storage/name-new-file.ts';
import type { SiteExportResult } from '#shared/daemon-registry/outputs/site-export.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { sumOf } from '#shared/sum.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { requireIdentity } from '../sites/require-identity.ts';
import { evidenceFileName } from './evidence-file-name.ts';
import { readme } from './readme.ts';
import { readZip, writeZip, type ZipEntry } from './zip-file.ts';

/**
 * Writes all that is held about a site into a new zip file. It gets its name only once it was read back whole, and
 * never in place of another file.
 */
export async function exportSite(
  { siteUid, outputPath }: { siteUid: string; outputPath: string },
  { service, signal, progress }: JobHelpers,
): Promise<SiteExportResult> {
  const { layout, workspace } = service.stores;
  const site = requireIdentity(workspace, siteUid);
  // In the target's own folder, and so on the same drive. The random part keeps two exports to the
  // same path from sharing a partial file.
  const partial = `${outputPath}.${randomBytes(4).toString('hex')}.partial`;
  const folder = createCopiesFolder(layout, partial);
  try {
    progress({ done: 1, total: 4, label: 'Writing the tables' });
    const tables = await service.storeWork.read('writeSiteTables', { site, folder });
    // The task above isn't handed the signal, so a cancellation during it takes effect here.
    signal.throwIfAborted();
    progress({ done: 2, total: 4, label: 'Adding the evidence' });
    const files = findSiteFiles(layout, workspace, [], siteUid);
    // Sorting gives the evidence the same order in each export of the same data.
    const evidence = [...files.blobs].sort().map((sha256) => evidenceBlobPath(layout, sha256));
    // Throws for one in a folder that may not be read: it isn't missing.
    const found = evidence.filter((path) => statSync(path, { throwIfNoEntry: false }));
    // Lost evidence doesn't stop an export. Of five files named with two gone, three are packed,
    // and the README and the result both report two missing.
    const missing = evidence.length - found.length;
    // The set keeps a report that is found both ways from being packed twice.
    const reports = ownReports(layout, new Set([...files.reports, ...weeklyReports(layout, siteUid)]));
    const createdAt = isoUtcNow();
    const entries: ZipEntry[] = [
      {
        name: 'README.txt',
        text: readme(site, { createdAt, tables, evidence: found.length, missing, reports: reports.length }),
      },
      ...tables.map(({ file }) => ({ name: `tables/${basename(file)}`, path: file })),
      ...found.map((path) => ({ name: `evidence/${evidenceFileName(path)}`, path })),
      ...reports.map((path) => ({ name: relative(layout.root, path).replaceAll(sep, '/'), path })),
    ];
    await writeZip(partial, entries, signal);
    progress({ done: 3, total: 4, label: 'Reading the file back' });
    const sound = await readZip(partial, signal);
    // readZip leaves out entries whose checksum differs, so a damaged entry fails here just like
    // an absent one.
    if (!entries.every(({ name }) => sound.has(name))) throw unsound();
    const { size: bytes } = statSync(partial);
    nameNewFile(partial, outputPath);
    return {
      outputPath,
      bytes,
      files: entries.length,
      evidenceFiles: found.length,
      missingEvidence: missing,
      rows: sumOf(tables, ({ rows }) => rows),
      verified: true,
      createdAt,
    };
  } finally {
    // Also runs after an error or a cancellation. With force, it doesn't matter if the partial
    // file is already gone.
    rmSync(partial, { force: true });
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Reports that the service keeps itself. The others are where the owner wanted them. */
function ownReports({ root }: DataDirLayout, paths: ReadonlySet<string>): string[] {
  // Names in the zip file are relative to the root, and a path outside it would begin with "..".
  // lstatSync doesn't follow links, so a link in a report's place is left out, as is a report that
  // is gone.
  return [...paths].filter(
    (path) => isInside(path, root) && lstatSync(path, { throwIfNoEntry: false })?.isFile(),
  );
}

/** They have no record, only the name of their file. */
function weeklyReports({ reportsDir }: DataDirLayout, siteUid: string): string[] {
  // The star stands where the date would, which turns the file name into a pattern for all weeks.
  const names = globSync(weeklyDigestFileName(siteUid, '*'), { cwd: reportsDir });
  return names.sort().map((name) => join(reportsDir, name));
}

function unsound(): AppError {
  return new AppError(
    'internal',
    'The file could not be read back as it was written, so it was not kept.',
    { reason: 'export_unsound' },
    'Try again, on another drive if possible.',
  );
}
