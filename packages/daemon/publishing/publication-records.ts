import { z } from 'zod';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import {
  listPublishedReportExports,
  type ReportExportRow,
  setReportExportPublication,
} from '#engine/storage/workspace/report-exports.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { publishPlaceSchema } from '#shared/reports/publish-targets.ts';

/** What is kept of a report's publication: all that it takes to take it down, whatever became of the target since. */
const recordSchema = z.object({
  id: z.string(),
  /** "publishing" is stored before anything is sent, and stays where the service ended before it knew the outcome. */
  state: z.enum(['publishing', 'live', 'unpublish_incomplete', 'unpublished']),
  targetId: z.string(),
  targetName: z.string(),
  place: publishPlaceSchema,
  /** The part of the address that nobody can guess */
  secretPath: z.string(),
  url: z.string(),
  /** The digest of the page */
  sha256: z.string(),
  publishedAt: z.string(),
  /** It is being taken down, or was when the service ended. */
  isLeaving: z.boolean().exactOptional(),
  unpublishedAt: z.string().nullable(),
  warnings: z.array(z.string()),
});
export type PublicationRecord = z.infer<typeof recordSchema>;

export interface PublishedReport {
  report: ReportExportRow;
  publication: PublicationRecord;
}

/** Null for a report that was never published. */
export function publicationOf({ metadata_json }: ReportExportRow): PublicationRecord | null {
  return recordSchema.safeParse(safeJsonObject(metadata_json).publication).data ?? null;
}

/** The published reports of one site, or of all. Those taken down since are among them. */
export function publishedReports(
  workspace: WorkspaceStore,
  siteUid: string | null = null,
): PublishedReport[] {
  return listPublishedReportExports(workspace, siteUid).flatMap((report) => {
    const publication = publicationOf(report);
    return publication ? [{ report, publication }] : [];
  });
}

/** Those that somebody may still be able to read. */
export function standingReports(workspace: WorkspaceStore, siteUid: string | null = null): PublishedReport[] {
  return publishedReports(workspace, siteUid).filter(
    ({ publication }) => publication.state !== 'unpublished',
  );
}

export function storePublication(
  workspace: WorkspaceStore,
  reportId: string,
  publication: PublicationRecord,
): void {
  setReportExportPublication(workspace, reportId, publication, {
    publishTarget: publication.targetId,
    publishedUrl: publication.state === 'live' ? publication.url : null,
  });
}
