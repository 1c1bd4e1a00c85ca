import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type ReportFormat = 'html' | 'pdf';

export interface ReportExportRow {
  id: string;
  site_uid: string;
  format: ReportFormat;
  title: string;
  file_path: string | null;
  blob_sha256: string | null;
  window_days: number;
  publish_target: string | null;
  /** Null unless the report can be read there now. */
  published_url: string | null;
  /** Its member `publication`, once there is one, is the record of where and when the report was published. */
  metadata_json: string;
  created_at: string;
  pdf_path: string | null;
  pdf_saved_at: string | null;
}

export type NewReportExport = { siteUid: string; format: ReportFormat; title: string } & Optional<{
  id: string;
  filePath: string | null;
  blobSha256: string | null;
  windowDays: number;
  publishTarget: string | null;
  publishedUrl: string | null;
  metadata: Record<string, unknown>;
}>;

export interface PublishedAt {
  publishTarget: string | null;
  publishedUrl: string | null;
}

export function recordReportExport({ db }: WorkspaceStore, report: NewReportExport): ReportExportRow {
  return writeTx(
    db,
    () =>
      get<ReportExportRow>(
        db,
        `INSERT INTO report_exports (id, site_uid, format, title, file_path, blob_sha256, window_days,
           publish_target, published_url, metadata_json, created_at)
         VALUES (:id, :siteUid, :format, :title, :filePath, :blobSha256, :windowDays,
           :publishTarget, :publishedUrl, :metadata, :now)
         RETURNING *`,
        {
          id: report.id ?? `rep_${uuidv7()}`,
          siteUid: report.siteUid,
          format: report.format,
          title: report.title,
          filePath: report.filePath ?? null,
          blobSha256: report.blobSha256 ?? null,
          windowDays: report.windowDays ?? 28,
          publishTarget: report.publishTarget ?? null,
          publishedUrl: report.publishedUrl ?? null,
          metadata: JSON.stringify(report.metadata ?? {}),
          now: isoUtcNow(),
        },
      )!,
  );
}

export function getReportExport({ db }: WorkspaceStore, id: string): ReportExportRow | null {
  return get(db, 'SELECT * FROM report_exports WHERE id = :id', { id });
}

/** The reports of one site, or of every site, newest first. */
export function listReportExports(
  { db }: WorkspaceStore,
  siteUid: string | null = null,
  limit = 50,
): ReportExportRow[] {
  return all(
    db,
    `SELECT * FROM report_exports WHERE :siteUid IS NULL OR site_uid = :siteUid
     ORDER BY created_at DESC, rowid DESC LIMIT :limit`,
    { siteUid, limit },
  );
}

export function setReportExportPdf(
  { db }: WorkspaceStore,
  id: string,
  pdfPath: string,
  savedAt: string,
): ReportExportRow | null {
  return writeTx(db, () =>
    get<ReportExportRow>(
      db,
      'UPDATE report_exports SET pdf_path = :pdfPath, pdf_saved_at = :savedAt WHERE id = :id RETURNING *',
      { id, pdfPath, savedAt },
    ),
  );
}

/** Reports that were ever published, newest first; those taken down since are among them. */
export function listPublishedReportExports(
  { db }: WorkspaceStore,
  siteUid: string | null = null,
): ReportExportRow[] {
  return all(
    db,
    `SELECT * FROM report_exports
     WHERE json_type(metadata_json, '$.publication') = 'object' AND (:siteUid IS NULL OR site_uid = :siteUid)
     ORDER BY created_at DESC`,
    { siteUid },
  );
}

/** Stores the whole record of a report's publication, in place of the one before. */
export function setReportExportPublication(
  { db }: WorkspaceStore,
  id: string,
  publication: Record<string, unknown>,
  { publishTarget, publishedUrl }: PublishedAt,
): ReportExportRow | null {
  return writeTx(db, () =>
    get<ReportExportRow>(
      db,
      `UPDATE report_exports
       SET metadata_json = json_set(metadata_json, '$.publication', json(:publication)),
         publish_target = :publishTarget, published_url = :publishedUrl
       WHERE id = :id RETURNING *`,
      { id, publication: JSON.stringify(publication), publishTarget, publishedUrl },
    ),
  );
}

/**
 * Changes where a report is published and leaves the record of its publication. The service changes both together, with
 * `setReportExportPublication`.
 */
export function updateReportExportPublish(
  { db }: WorkspaceStore,
  id: string,
  { publishTarget, publishedUrl }: PublishedAt,
): ReportExportRow | null {
  return writeTx(db, () =>
    get<ReportExportRow>(
      db,
      `UPDATE report_exports SET publish_target = :publishTarget, published_url = :publishedUrl
       WHERE id = :id RETURNING *`,
      { id, publishTarget, publishedUrl },
    ),
  );
}
