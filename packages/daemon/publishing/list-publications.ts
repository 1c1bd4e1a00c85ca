import { getPublishTarget } from '#engine/storage/workspace/publish-targets.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { ReportPublication } from '#shared/daemon-registry/report-publication.ts';
import { requireSite } from '../sites/require-site.ts';
import { type PublishedReport, publishedReports } from './publication-records.ts';
import { isUnderWay } from './under-way.ts';

/** What is public, or may still be; when asked for, also what was taken down since. */
export function listPublications(
  workspace: WorkspaceStore,
  siteUid: string | null,
  includeUnpublished: boolean,
): ReportPublication[] {
  if (siteUid !== null) requireSite(workspace, { siteUid });
  return publishedReports(workspace, siteUid)
    .filter(
      ({ publication: { id, state } }) => !isUnderWay(id) && (includeUnpublished || state !== 'unpublished'),
    )
    .map((published) => toPublication(workspace, published));
}

export function toPublication(
  workspace: WorkspaceStore,
  { report, publication }: PublishedReport,
): ReportPublication {
  const { id, state, targetId, targetName, place, url, publishedAt, unpublishedAt, warnings } = publication;
  const isUnfinished = state === 'publishing';
  return {
    id,
    reportId: report.id,
    reportTitle: report.title,
    siteUid: report.site_uid,
    targetId,
    targetName: getPublishTarget(workspace, targetId)?.name ?? targetName,
    targetKind: place.kind,
    url: state === 'unpublished' ? null : url,
    state: isUnfinished ? 'unpublish_incomplete' : state,
    publishedAt,
    unpublishedAt,
    warnings: isUnfinished
      ? [
          'Publishing did not finish, so the report may be at this address. Unpublish it, then publish it again.',
        ]
      : warnings,
  };
}
