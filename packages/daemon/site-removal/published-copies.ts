import { all } from '#engine/storage/query.ts';
import type { ReportExportRow } from '#engine/storage/workspace/report-exports.ts';
import { endRemovalOf } from '#engine/storage/workspace/site-removal.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SitePurgePlan } from '#shared/daemon-registry/outputs/site-removal.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { plural } from '#shared/plain-number.ts';
import { inTurn } from '../publishing/in-turn.ts';
import { publicationOf, standingReports } from '../publishing/publication-records.ts';
import { takeDown } from '../publishing/unpublish-report.ts';
import type { ServiceContext } from '../service-context.ts';

export type PublishedCopy = SitePurgePlan['publishedCopies'][number];

/** The reports of a site that can be read on the internet now, or may be. */
export function publishedCopies({ db }: WorkspaceStore, siteUid: string): PublishedCopy[] {
  const reports = all<ReportExportRow>(
    db,
    `SELECT * FROM report_exports
     WHERE site_uid = :siteUid AND (published_url IS NOT NULL OR metadata_json -> '$.publication' IS NOT NULL)
     ORDER BY created_at`,
    { siteUid },
  );
  return reports.flatMap((report): PublishedCopy[] => {
    const { id: reportId, published_url, publish_target } = report;
    const publication = publicationOf(report);
    if (!publication) {
      return [{ reportId, url: published_url, target: publish_target, removableByApp: false }];
    }
    const { state, url, targetName: target } = publication;
    if (state === 'unpublished') return [];
    // One that could not be taken down is the owner's to look after: its host may be gone, or its key.
    return [{ reportId, url, target, removableByApp: state !== 'unpublish_incomplete' }];
  });
}

/**
 * Takes the reports of a site down before it is removed, while it is still known where they are, and answers how many
 * there were. When that fails, the site comes back as it was, and its owner is asked about what is left.
 */
export function takeDownCopies(service: ServiceContext, siteUid: string): Promise<number> {
  const { workspace } = service.stores;
  return inTurn(async () => {
    const problems: string[] = [];
    let removed = 0;
    for (const published of standingReports(workspace, siteUid)) {
      const isOwners = published.publication.state === 'unpublish_incomplete';
      const { state, warnings } = await takeDown(service, published);
      if (state === 'unpublished') removed += 1;
      else if (!isOwners) problems.push(...warnings);
    }
    if (problems.length === 0) return removed;
    endRemovalOf(workspace, siteUid);
    throw new AppError(
      'conflict',
      `${plural(problems.length, 'published report')} could not be taken down, so nothing was removed. ${problems[0]}`,
      { reason: 'published_copies', copies: problems.length },
      'Take them down at their host, say so, and remove the site again.',
    );
  });
}
