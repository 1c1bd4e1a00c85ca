import { all } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { SitePurgePlan } from '#shared/daemon-registry/outputs/site-removal.ts';

export type PublishedCopy = SitePurgePlan['publishedCopies'][number];

/** The reports of a site that can be read on the internet now. */
export function publishedCopies({ db }: WorkspaceStore, siteUid: string): PublishedCopy[] {
  const reports = all<Omit<PublishedCopy, 'removableByApp'>>(
    db,
    `SELECT id AS reportId, published_url AS url, publish_target AS target FROM report_exports
     WHERE site_uid = :siteUid AND published_url IS NOT NULL ORDER BY created_at`,
    { siteUid },
  );
  return reports.map((report) => ({ ...report, removableByApp: false }));
}
