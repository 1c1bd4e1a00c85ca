import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { ReportExportRow } from '#engine/storage/workspace/report-exports.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { reportBranding } from '../reports/report-branding.ts';
import type { Stored } from '../service-context.ts';

export interface ExportedPage {
  html: Buffer;
  sha256: string;
}

/** The page as it was exported. One that was edited since, or is gone, is refused. */
export async function exportedPage({ stores }: Stored, report: ReportExportRow): Promise<ExportedPage> {
  const { file_path: path, blob_sha256, title } = report;
  if (path === null || blob_sha256 === null) {
    throw new AppError('not_found', `“${title}” has no HTML file. Export the report again.`);
  }
  const html = await readFile(resolve(stores.layout.reportsDir, path)).catch(() => {
    throw new AppError(
      'not_found',
      `The exported HTML file of “${title}” is no longer on this computer. Export the report again.`,
    );
  });
  const sha256 = createHash('sha256').update(html).digest('hex');
  if (sha256 === blob_sha256) return { html, sha256 };
  throw new AppError(
    'conflict',
    `The HTML file of “${title}” has changed since it was exported, so it is not published. Export the report again.`,
    { reason: 'html_changed' },
  );
}

/** A report made under another identity than the one in force isn't what the owner wants a client to see now. */
export function assertBrandingUnchanged(
  { stores }: Stored,
  { site_uid, metadata_json }: ReportExportRow,
): void {
  const { brandingRevision } = safeJsonObject(metadata_json);
  const { revision, needsRepair } = reportBranding(stores.workspace, site_uid);
  if (!needsRepair && brandingRevision === revision) return;
  throw new AppError(
    'conflict',
    'The branding has changed since this report was exported. Export the report again before publishing.',
    { reason: 'branding_changed' },
  );
}
